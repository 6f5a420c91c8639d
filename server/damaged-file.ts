/** A file of the server's data can't be read, and has been left as it is. */
export class DamagedFile extends Error {
  readonly file: string;

  constructor(file: string, cause?: unknown) {
    super(`Tệp dữ liệu ${file} bị hỏng và được giữ nguyên. Hãy khôi phục tệp từ bản sao lưu.`, { cause });
    this.file = file;
  }
}

export function parseDataFile(text: string, file: string): unknown {
  try {
    // Older editors on Windows put a byte order mark before what they save.
    return JSON.parse(text.replace(/^\ufeff/, ''));
  } catch (cause) {
    throw new DamagedFile(file, cause);
  }
}
