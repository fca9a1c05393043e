import { roundTo } from './number.ts'

const units = ['B', 'KB', 'MB', 'GB', 'TB']

/** "820 B", "1.4 MB". */
export function formatFileSize(bytes: number): string {
  let size = Math.max(0, bytes)
  let step = 0
  while (size >= 1000 && step < units.length - 1) {
    size /= 1000
    step += 1
  }
  return `${roundTo(size, size < 10 && step > 0 ? 1 : 0)} ${units[step]}`
}
