import { Braces, Download, FileSpreadsheet, FileText, Table2 } from 'lucide-react'
import { useState } from 'react'
import { saveFile } from '#core/files/saveFile.ts'
import { warnOfUnwritten } from '#core/papers/savePaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { Section } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { dayOf } from '#lib/day.ts'
import { auditColumns, checkEntries } from '#lib/signing/auditLog.ts'
import { type PeriodKey, periodLabels, periodOf } from '#lib/signing/periods.ts'
import { plural } from '#lib/text.ts'
import { findingOf, readAuditLog } from '../records/auditLog.ts'
import type { AuditFormat } from './auditFile.ts'
import { makeAuditFile } from './makeAuditFile.ts'

const formats = [
  { value: 'csv', label: 'CSV', description: 'Spreadsheet-compatible', icon: Table2 },
  { value: 'xlsx', label: 'XLSX', description: 'Rich Excel format', icon: FileSpreadsheet },
  { value: 'pdf', label: 'PDF', description: 'Printable compliance report', icon: FileText },
  { value: 'json', label: 'JSON', description: 'Machine-readable log', icon: Braces },
] as const

const periods = Object.entries(periodLabels).map(([value, label]) => ({
  value: value as PeriodKey,
  label,
}))

/** Writes the whole history of a period into a file, after checking its hashes. */
export default function AuditExportPanel({
  workspace,
}: {
  workspace: { id: string; name: string }
}) {
  const [format, setFormat] = useState<AuditFormat>('csv')
  const [period, setPeriod] = useState<PeriodKey>('30d')
  const [shown, setShown] = useState<ReadonlySet<string>>(
    () => new Set(auditColumns.filter(({ isOn }) => isOn).map(({ id }) => id)),
  )
  const [read, setRead] = useState(0)

  const toggle = (id: string, isOn: boolean) => {
    const next = new Set(shown)
    if (isOn) next.add(id)
    else next.delete(id)
    setShown(next)
  }
  const save = async () => {
    const now = new Date()
    const { from } = periodOf(period, now)
    try {
      const entries = await readAuditLog(workspace.id, {
        from: period === 'all' ? undefined : from.toISOString(),
        onProgress: setRead,
      })
      if (entries.length === 0) return toast.info('Nothing has happened in this period')
      const { file, unwritten = [] } = await makeAuditFile(format, {
        workspace: workspace.name,
        period: periodLabels[period],
        madeAt: now.toISOString(),
        columns: [...shown],
        entries,
        finding: findingOf(await checkEntries(entries, { isWhole: period === 'all' })),
      })
      warnOfUnwritten({ unwritten })
      saveFile(`audit-trail-${period}-${dayOf(now)}.${format}`, file)
      toast.success(`${plural(entries.length, 'event')} exported`)
    } catch (error) {
      toast.error('The audit trail could not be exported', {
        description: error instanceof Error ? error.message : undefined,
      })
    } finally {
      setRead(0)
    }
  }

  return (
    <div className="flex max-w-4xl flex-col gap-7">
      <Section title="Format">
        <OptionCardPicker
          aria-label="Format"
          columns={4}
          options={formats}
          value={format}
          onChange={setFormat}
        />
      </Section>
      <Section title="Period">
        <SegmentedControl
          label="Period"
          options={periods}
          value={period}
          onValueChange={setPeriod}
        />
      </Section>
      <Section
        title="Columns"
        description="The event hash covers the event and the one before it, so that a changed or missing one shows."
      >
        <Card className="grid grid-cols-3 max-sm:grid-cols-2 gap-x-8 gap-y-3">
          {auditColumns.map(({ id, label }) => (
            <Switch
              key={id}
              label={label}
              checked={shown.has(id)}
              onCheckedChange={(isOn) => toggle(id, isOn)}
            />
          ))}
        </Card>
      </Section>
      <div className="flex items-center gap-3">
        <Button disabled={shown.size === 0} onClick={save}>
          <Download aria-hidden /> Export
        </Button>
        <p role="status" className="text-muted-foreground">
          {read > 0
            ? `${writeFigure(read)} events read…`
            : 'Every event of the period, not only those on the screen.'}
        </p>
      </div>
    </div>
  )
}
