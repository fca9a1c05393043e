/*
 * Offers the active round as three files, one card for each entry of a single list. Two of the
 * savers come from useRoundFiles, the third builds a workbook here from the investors and
 * activities of the fundraise state. The button of a card calls its saver directly. In a sample
 * round the cards are still shown, but their buttons are disabled and a notice says why.
 */
import { CalendarClock, FileSpreadsheet, FileText, History, type LucideIcon } from 'lucide-react'
import { saveFile } from '#core/files/saveFile.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import {
  type FundraiseActivity,
  type FundraiseInvestor,
  stageLabel,
} from '#lib/fundraising/records.ts'
import { type WorkbookSheet, writeWorkbook } from '#lib/tables/writeWorkbook.ts'
import { fileNamePart } from '#lib/text.ts'
import { useRoom } from '../dataRoom/room.ts'
import { useRoundFiles } from '../frame/ExportMenu.tsx'
import { activityStyle } from '../parts/styles.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * One card of the list. The name is also its React key, so two formats must not share one.
 */
interface Format {
  name: string
  format: string
  description: string
  icon: LucideIcon
  /**
   * Typed unknown because nobody reads the result; an async saver such as saveWorkbook fits as
   * well as a plain function.
   */
  run: () => unknown
}

/** The round as files. */
export default function ExportSettings() {
  const { investorCount, investors, activities, activeRound, isSample, investorOf } =
    useFundraiseState()
  const { documents } = useRoom()
  const { savePipeline, saveReport } = useRoundFiles()

  // Describes two sheets by their rows and columns, has them written as one workbook, then saves
  // it. Each column takes its cell from the row through its value function, so a new column needs
  // only a header and such a function.
  const saveWorkbook = async () => {
    const people: WorkbookSheet<FundraiseInvestor> = {
      name: 'Investors',
      rows: investors,
      columns: [
        { header: 'Name', value: ({ name }) => name },
        { header: 'Firm', value: ({ firm }) => firm },
        { header: 'Stage', value: ({ stage }) => stageLabel(stage) },
        {
          header: `Committed (${activeRound.currency})`,
          // The amount goes in as it is kept, not as formatted text, and the currency stands in
          // the header. The format concerns display alone: 1234.5 is shown as 1,234.5 where the
          // comma parts thousands, and the cell keeps 1234.5.
          value: ({ committedAmount }) => committedAmount,
          format: '#,##0.##',
        },
        {
          header: `Wired (${activeRound.currency})`,
          value: ({ wiredAmount }) => wiredAmount,
          format: '#,##0.##',
        },
        { header: 'Last contact', value: ({ lastContactDate }) => lastContactDate, kind: 'day' },
      ],
    }
    // One row for each activity. Where investorOf finds nobody, the optional chaining leaves the
    // investor cell undefined and the row stays in the sheet with its day, kind, title and notes.
    const log: WorkbookSheet<FundraiseActivity> = {
      name: 'Activities',
      rows: activities,
      columns: [
        { header: 'Day', value: ({ date }) => date, kind: 'day' },
        { header: 'Kind', value: ({ type }) => activityStyle(type).label },
        { header: 'Title', value: ({ title }) => title },
        { header: 'Investor', value: ({ investorId }) => investorOf(investorId)?.name },
        { header: 'Notes', value: ({ summary }) => summary },
      ],
    }
    // The workbook has to be complete before there is anything to save. If writing it fails,
    // neither the download nor the success message below is reached. The round's name goes through
    // fileNamePart first, as it is free text and has to serve as a file name.
    saveFile(`${fileNamePart(activeRound.name)}.xlsx`, await writeWorkbook([people, log]))
    toast.success('Round exported as XLSX')
  }

  // Rebuilt on each render, so that saveWorkbook closes over the investors, activities and round
  // now shown. The order here is the order of the cards.
  const formats: Format[] = [
    {
      name: 'Pipeline',
      format: 'CSV',
      description: 'Every investor with stage, amounts and days',
      icon: FileSpreadsheet,
      run: savePipeline,
    },
    {
      name: 'Fundraising report',
      format: 'DOCX',
      description: 'Where the round stands, to hand on',
      icon: FileText,
      run: saveReport,
    },
    {
      name: 'Investors and activities',
      format: 'XLSX',
      description: 'All that happened, with real days and amounts',
      icon: History,
      run: saveWorkbook,
    },
  ]
  return (
    <div className="flex flex-col gap-4">
      <Card>
        {investorCount} investors • {activities.length} activities • {documents.length} documents
      </Card>
      {isSample && <Notice title="Samples stay here">Your own round can be exported.</Notice>}
      <ul className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2">
        {formats.map(({ name, format, description, icon: Icon, run }) => (
          <li key={name}>
            <Card className="flex h-full items-start gap-3">
              <span className="flex size-9 shrink-0 items-center justify-center rounded-md bg-primary-tint text-primary">
                <Icon aria-hidden className="size-4" />
              </span>
              <div className="min-w-0 flex-1">
                <p className="flex items-center gap-2 font-medium">
                  {name} <Badge>{format}</Badge>
                </p>
                <p className="text-muted-foreground">{description}</p>
              </div>
              <Button variant="outline" size="sm" disabled={isSample} onClick={run}>
                Export
              </Button>
            </Card>
          </li>
        ))}
      </ul>
      <Card className="flex items-center gap-3 border-dashed">
        <CalendarClock aria-hidden className="size-5 text-muted-foreground" />
        <div>
          <p className="font-medium">Scheduled Exports</p>
          <p className="text-muted-foreground">Not in force.</p>
        </div>
      </Card>
    </div>
  )
}
