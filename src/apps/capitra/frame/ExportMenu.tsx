/*
 * Saves the round in front as files, a CSV of its investors or a written report, and offers both
 * in a menu. useRoundFiles gathers the figures and the user's notation, and ExportMenu only calls
 * what it returns.
 */
import { Download, FileSpreadsheet, FileText } from 'lucide-react'
import { saveFile } from '#core/files/saveFile.ts'
import { savePaper } from '#core/papers/savePaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuGroup, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { pipelineCsv, pipelineCsvName } from '#lib/fundraising/pipelineCsv.ts'
import { reportPaper } from '#lib/fundraising/reportPaper.ts'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** The round's files. Of samples there are none: somebody would take them for their own figures. */
export function useRoundFiles() {
  const { investors, activities, activeRound } = useFundraiseState()
  const { money } = useMoney()
  const { day } = useNotation()
  // Neither function looks at whether the round is a sample. The caller has to keep samples out,
  // as ExportMenu does by disabling both items.
  return {
    savePipeline() {
      // The charset goes with the type so that programs reading it can tell how names with accents
      // are encoded.
      const type = 'text/csv;charset=utf-8;'
      saveFile(pipelineCsvName(), new Blob([pipelineCsv(investors)], { type }))
      toast.success('Pipeline exported as CSV')
    },
    async saveReport() {
      try {
        // Building the paper happens inside the try as well, so a failure there ends in the same
        // message as a failed save. Success is reported only once saving has finished.
        await savePaper(reportPaper(activeRound, investors, activities, { money, day }), 'docx')
        toast.success('Fundraising report exported')
      } catch (error) {
        // The user gets a short message and the details go to the console. Nothing is thrown
        // further, which lets the menu start this without waiting for it.
        console.error(error)
        toast.error('Export failed')
      }
    },
  }
}

export function ExportMenu() {
  const { isSample } = useFundraiseState()
  const { savePipeline, saveReport } = useRoundFiles()
  return (
    <DropdownMenu
      align="end"
      trigger={
        <Button variant="ghost" size="sm" aria-label="Export" className="max-sm:hidden">
          <Download aria-hidden />
          <span className="max-xl:sr-only">Export</span>
        </Button>
      }
    >
      {isSample && (
        <p className="max-w-56 px-2 py-1.5 text-muted-foreground text-xs">
          Samples stay here. Your own round can be exported.
        </p>
      )}
      <MenuGroup label="Export Data">
        <MenuItem icon={FileSpreadsheet} disabled={isSample} onClick={savePipeline}>
          Pipeline CSV
        </MenuItem>
      </MenuGroup>
      <MenuSeparator />
      <MenuGroup label="Reports">
        <MenuItem icon={FileText} disabled={isSample} onClick={() => void saveReport()}>
          Fundraising Report (.docx)
        </MenuItem>
      </MenuGroup>
    </DropdownMenu>
  )
}
