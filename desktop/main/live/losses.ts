/** Where the files lie now that were damaged at this start; undefined for those that were whole. */
export interface SetAside {
  config: string | undefined;
  ledger: string | undefined;
  imports: string | undefined;
  reports: string | undefined;
}

/** What the MC is told of them for as long as the app runs. `backups`: the folder of the daily backup. */
export function losses({ config, ledger, imports, reports }: SetAside, backups: string): string[] {
  const sentences = [
    ledger && `Sổ quà cũ bị hỏng và được cất ở ${ledger}. Quà được ghi vào sổ mới. Bản sao lưu nằm trong ${backups}.`,
    imports &&
      `Thay đổi chưa chia sẻ của các phòng và danh sách âm thanh đã nhập bị hỏng. Tệp cũ được cất ở ${imports}. Bản sao imports.json của từng ngày nằm trong ${backups}.`,
    config && `Cấu hình live bị hỏng: cần đặt lại khóa, cài đặt và link OBS. Tệp cũ được cất ở ${config}.`,
    reports && `Dữ liệu thống kê của PC bị hỏng và được cất ở ${reports}. Bản sao lưu nằm trong ${backups}.`,
  ];
  return sentences.filter((sentence) => sentence !== undefined);
}
