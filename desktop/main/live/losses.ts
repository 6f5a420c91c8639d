import { statfsSync } from 'node:fs';
import { quietly } from '../../../common/quietly.ts';

/** Some four evenings of recordings. */
const LEAST_FREE_BYTES = 3 * 1024 ** 3;

/** Where the files lie now that were damaged at this start; undefined for those that were whole. */
export interface DamagedFiles {
  /** These two stay in their place. */
  connection: string | undefined;
  addresses: string | undefined;
  config: string | undefined;
  ledger: string | undefined;
  imports: string | undefined;
  passwords: string | undefined;
  reports: string | undefined;
}

/** What the MC is told of them for as long as the app runs. `backups`: the folder of the daily backup. */
export function losses(
  { connection, addresses, config, ledger, imports, passwords, reports }: DamagedFiles,
  backups: string,
): string[] {
  const sentences = [
    connection &&
      `Không đọc được tệp kết nối ${connection}: đang dùng các phòng của riêng PC. Hãy đóng ứng dụng rồi chép lại tệp từ bản sao lưu trong ${backups}, hoặc xóa tệp để kết nối lại.`,
    addresses &&
      `Không đọc được ${addresses}: thay đổi chưa chia sẻ của các phòng có thể không hiện ra. Hãy đóng rồi mở lại ứng dụng; nếu vẫn vậy, đóng ứng dụng và chép lại tệp từ bản sao lưu trong ${backups}.`,
    ledger && `Sổ quà cũ bị hỏng và được cất ở ${ledger}. Quà được ghi vào sổ mới. Bản sao lưu nằm trong ${backups}.`,
    imports &&
      `Thay đổi chưa chia sẻ của các phòng và danh sách âm thanh đã nhập bị hỏng. Tệp cũ được cất ở ${imports}. Bản sao imports.json của từng ngày nằm trong ${backups}.`,
    passwords &&
      `Dữ liệu mở phòng khi mất mạng bị hỏng và được cất ở ${passwords}. Hãy mở lại mỗi phòng có mật khẩu một lần khi có máy chủ.`,
    config &&
      `Cấu hình live bị hỏng: cần đặt lại khóa, cài đặt và link OBS. Tệp cũ được cất ở ${config}. Bản sao lưu nằm trong ${backups}.`,
    reports && `Dữ liệu thống kê của PC bị hỏng và được cất ở ${reports}. Bản sao lưu nằm trong ${backups}.`,
  ];
  return sentences.filter((sentence) => sentence !== undefined);
}

/**
 * What the MC is told while the disk of the recordings fills up: a gift that can't be recorded isn't counted. Always in the
 * same words, since others would be news to her each time.
 */
export function fullDisk(recordings: string): string[] {
  const disk = quietly(() => statfsSync(recordings));
  if (!disk || disk.bavail * disk.bsize >= LEAST_FREE_BYTES) return [];
  return [
    `Ổ đĩa còn dưới 3 GB. Khi đầy, quà sẽ không được tính: hãy chuyển các bản ghi live cũ trong ${recordings} sang ổ khác.`,
  ];
}
