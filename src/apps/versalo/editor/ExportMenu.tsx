/*
 * Offers the ways out of the editor in one menu: the translated file, exchange formats, a
 * bilingual print and, when there are issues, a QA report. Everything is built in the browser from
 * the exported bundle and the issues passed in, at the moment an item is chosen. Saving the
 * translated file is a command from the parent, and taking a returned file in is only reported
 * through onReturn. Printing goes through a hidden frame, so the editor page itself stays as it
 * is.
 */
import { Download, FileCheck2, FileDown, FileInput, Printer } from 'lucide-react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { DropdownMenu, MenuGroup, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import { isRightToLeft } from '#lib/localisation/languages.ts'
import { buildBilingualPreviewHtml } from '../exchange/bilingualPreview.ts'
import { type ExportedFile, exchangeFormats, saveForExchange } from '../exchange/exports.ts'
import { buildQaReportCsv, buildQaReportHtml, severityCounts } from '../qa/qaReport.ts'
import type { QaIssue } from '../qa/runQaChecks.ts'

interface ExportMenuProps {
  exported: ExportedFile
  issues: readonly QaIssue[]
  saveTranslated: Command
  canEdit: boolean
  onReturn: () => void
}

/** The file in its new language, forms for other tools, and what people read on paper. */
export function ExportMenu({
  exported,
  issues,
  saveTranslated,
  canEdit,
  onReturn,
}: ExportMenuProps) {
  const { file, translation, segments } = exported
  const { errors, warnings } = severityCounts(issues)
  // The preview gets the direction of each language separately, as one side may run right to left
  // and the other not. A segment counts as translated here as soon as its target text is not
  // empty, whatever its status.
  const print = () => {
    const html = buildBilingualPreviewHtml({
      segments,
      title: file.original_name,
      sourceLang: file.source_language,
      targetLang: translation.language,
      isSourceRtl: isRightToLeft(file.source_language),
      isTargetRtl: isRightToLeft(translation.language),
      translated: segments.filter(({ target_text }) => target_text).length,
      total: segments.length,
    })
    printPage(html)
  }
  // The form serves three purposes: it picks the builder, ends the file name and completes the
  // media type, so "csv" gives text/csv and "html" gives text/html. A further form would have to
  // fit all three. The HTML report also needs the languages and the file name.
  const report = (form: 'csv' | 'html') => {
    const text =
      form === 'csv'
        ? buildQaReportCsv(issues, segments)
        : buildQaReportHtml(
            issues,
            segments,
            file.source_language,
            translation.language,
            file.original_name,
          )
    saveTextFile(`qa-report-${file.original_name}.${form}`, text, `text/${form};charset=utf-8`)
    toast.success(`Exported ${issues.length} issues as ${form.toUpperCase()}`)
  }
  return (
    <DropdownMenu
      align="end"
      trigger={
        <Button size="sm">
          <Download aria-hidden /> Export
        </Button>
      }
    >
      <CommandItem command={saveTranslated} />
      <MenuSeparator />
      <MenuGroup label="For other people and tools">
        {exchangeFormats.map((format) => (
          <MenuItem
            key={format.key}
            icon={FileDown}
            onClick={() => saveForExchange(format, exported)}
          >
            {format.label}
          </MenuItem>
        ))}
      </MenuGroup>
      {canEdit && (
        <MenuItem icon={FileInput} onClick={onReturn}>
          Take a returned file in…
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem icon={Printer} onClick={print}>
        Print both languages
      </MenuItem>
      {issues.length > 0 && (
        <Submenu icon={FileCheck2} label="QA Report">
          <MenuGroup label={`${errors} errors · ${warnings} warnings · ${issues.length} total`}>
            <MenuItem onClick={() => report('csv')}>Export as CSV</MenuItem>
            <MenuItem onClick={() => report('html')}>Export as HTML Report</MenuItem>
          </MenuGroup>
        </Submenu>
      )}
    </DropdownMenu>
  )
}

/** Prints a page of its own, which runs nothing that stands in it. */
function printPage(html: string) {
  const frame = document.createElement('iframe')
  // Leaving out allow-scripts is what keeps scripts in the page from running, which matters
  // because it is built from segment texts. allow-same-origin lets this window reach the frame to
  // call print, and allow-modals lets the print dialog open. Do not add allow-scripts: together
  // with allow-same-origin it would undo the sandbox.
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals')
  frame.style.cssText = 'position:fixed;width:0;height:0;border:0'
  frame.srcdoc = html
  // Printing waits for the load, since the frame has nothing to print before. The frame then stays
  // for 60 seconds, because print can return before the browser is done with the page, and
  // removing it at once could cut the job short.
  frame.onload = () => {
    frame.contentWindow?.print()
    setTimeout(() => frame.remove(), 60_000)
  }
  // Loading begins when the frame joins the document, so the sandbox, the content and the handler
  // all have to be set before this.
  document.body.append(frame)
}
