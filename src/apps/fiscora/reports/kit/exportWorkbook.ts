import { saveFile } from '#core/files/saveFile.ts'
import { buildWorkbook } from '#lib/reports/buildWorkbook.ts'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'

export async function exportWorkbook(spec: WorkbookSpec): Promise<void> {
  const { blob, filename } = await buildWorkbook(spec)
  saveFile(filename, blob)
}
