import { exportSheetToCsv } from './exportSheetToCsv.ts'
import { type ExportTable, exportSheetToXlsx } from './exportSheetToXlsx.ts'

export interface ExportRequest {
  table: ExportTable
  fileName: string
}

export type ExportReport = { file: Blob } | { failure: string }

/** Writes files beside the window: 50,000 rows take seconds. */
addEventListener('message', async ({ data: { table, fileName } }: MessageEvent<ExportRequest>) => {
  const report = (message: ExportReport) => postMessage(message)
  try {
    const file = fileName.endsWith('.xlsx')
      ? await exportSheetToXlsx(table, fileName)
      : new Blob([exportSheetToCsv(table)], { type: 'text/csv;charset=utf-8' })
    report({ file })
  } catch (error) {
    report({ failure: error instanceof Error ? error.message : String(error) })
  }
})
