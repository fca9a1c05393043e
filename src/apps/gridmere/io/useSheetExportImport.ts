import { useMemo, useRef } from 'react'
import { toBackendError } from '#core/data/errors.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { isBlankRow } from '#lib/databases/model.ts'
import type { SheetChange } from '#lib/databases/sheetChange.ts'
import { plural } from '#lib/text.ts'
import { sheetParts } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'
import type { ExportReport, ExportRequest } from './export.worker.ts'
import type { ExportMark, ExportTable } from './exportSheetToXlsx.ts'
import { cellsOf } from './planImport.ts'

function writeBeside(request: ExportRequest): Promise<Blob> {
  const worker = new Worker(new URL('./export.worker.ts', import.meta.url), { type: 'module' })
  return new Promise<Blob>((resolve, reject) => {
    worker.addEventListener('error', () => reject(new Error('The file could not be written.')))
    worker.addEventListener('message', ({ data }: MessageEvent<ExportReport>) =>
      'file' in data ? resolve(data.file) : reject(new Error(data.failure)),
    )
    worker.postMessage(request)
  }).finally(() => worker.terminate())
}

const baseName = (name: string) => (name || 'export').replace(/[^\p{L}\p{M}\p{N}]/gu, '_')

/** What the open tab's rows go out as, and how rows come in. */
export function useSheetExportImport() {
  const { data, view, tab } = useSheet()
  const marksOf = sheetParts.useMarks()
  const latest = useRef({ data, view, tab, marksOf })
  latest.current = { data, view, tab, marksOf }

  return useMemo(() => {
    const table = (withMarks: boolean): ExportTable => {
      const { data: now, view, marksOf: all } = latest.current
      // Blank rows at the end only wait for somebody to write in them.
      const end = view.filteredRows.findLastIndex((row) => !isBlankRow(row)) + 1
      const shown = view.filteredRows.slice(0, end)
      const columns = now.properties.map(({ id, name, type, options }) => ({
        id,
        name,
        type,
        options,
      }))
      const marks = new Map<string, ExportMark>()
      if (withMarks && all.length) {
        for (const [place, row] of shown.entries()) {
          for (const [n, property] of now.properties.entries()) {
            for (const markOf of all) {
              const { background, color } = markOf(row, property) ?? {}
              if (background || color) marks.set(`${place}:${n}`, { background, color })
            }
          }
        }
      }
      return { columns, rows: shown.map((row) => cellsOf(row, now.properties)), marks }
    }

    const write = async (kind: 'csv' | 'xlsx', noun: string) => {
      const content = table(kind === 'xlsx')
      if (content.columns.length === 0 || content.rows.length === 0) {
        toast.error('No data to export')
        return
      }
      const fileName = `${baseName(latest.current.tab.tab_name)}.${kind}`
      try {
        saveFile(fileName, await writeBeside({ table: content, fileName }))
        toast.success(`Exported ${content.rows.length} rows as ${noun}`)
      } catch (error) {
        console.error(`${noun} export failed:`, error)
        toast.error(`Failed to export as ${noun}`)
      }
    }
    return {
      handleExport: () => write('csv', 'CSV'),
      handleExportExcel: () => write('xlsx', 'Excel'),
      /** Stores an import whole or not at all; rejects, and has taken it back, when it was refused. */
      async handleImport(change: SheetChange, count: number, fileName: string): Promise<void> {
        try {
          await latest.current.data.commit(change, 'import', `Import ${fileName}`)
          toast.success(`Imported ${plural(count, 'row')}`)
        } catch (cause) {
          // The dialog may be closed by now.
          const error = toBackendError(cause)
          error.isShown = true
          toast.error('Failed to import data', { description: error.message })
          throw error
        }
      },
    }
  }, [])
}
