import { FileSpreadsheet, X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type MigrationKind,
  migrationKindKeys,
  migrationKinds,
} from '#lib/ledger/migration/kinds.ts'
import type { ParsedMigrationFile, ParseUnit } from '#lib/ledger/migration/parseFile.ts'
import { plural } from '#lib/text.ts'
import { MessageList } from './MessageList.tsx'
import type { ChosenFile } from './useMigrationFiles.ts'

interface FileReportProps {
  file: ChosenFile
  parsed: ParsedMigrationFile
  onChange: (changed: Partial<Pick<ChosenFile, 'conventions' | 'kinds'>>) => void
  onRemove: () => void
}

const marks = [
  { value: '.' as const, label: '1,234.50' },
  { value: ',' as const, label: '1.234,50' },
]
const orders = [
  { value: 'month-first' as const, label: '12/31/2026' },
  { value: 'day-first' as const, label: '31/12/2026' },
]
const kinds = migrationKindKeys.map((kind) => ({ value: kind, label: migrationKinds[kind] }))

/** What one file holds, sheet by sheet, and how it is read. */
export function FileReport({ file, parsed, onChange, onRemove }: FileReportProps) {
  const { conventions, table } = file
  const doubts = Object.values(table.conventions.evidence).flatMap(({ open, proof }) =>
    open && !proof ? [`“${open}”`] : [],
  )
  return (
    <section aria-label={table.name} className="rounded-lg border bg-card">
      <header className="flex min-h-11 items-center gap-2 border-b px-3 py-1.5">
        <FileSpreadsheet aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <h3 className="min-w-0 flex-1 truncate font-medium">{table.name}</h3>
        {!file.failure && (
          <>
            <Select
              size="sm"
              className="w-26"
              aria-label="How its amounts are written"
              options={marks}
              value={conventions.decimal}
              onValueChange={(decimal) => onChange({ conventions: { ...conventions, decimal } })}
            />
            <Select
              size="sm"
              className="w-28"
              aria-label="How its dates are written"
              options={orders}
              value={conventions.dayOrder}
              onValueChange={(dayOrder) => onChange({ conventions: { ...conventions, dayOrder } })}
            />
          </>
        )}
        <IconButton icon={X} size="icon-sm" label={`Remove ${table.name}`} onClick={onRemove} />
      </header>
      {parsed.errors.map((error) => (
        <Notice key={error} tone="destructive" className="m-3">
          {error}
        </Notice>
      ))}
      {doubts.length > 0 && (
        <Notice tone="warning" className="m-3">
          {doubts.join(' and ')} can be read in two ways. Check the choice above.
        </Notice>
      )}
      <ul className="divide-y">
        {parsed.units.map((unit) => (
          <Sheet
            key={unit.sheetName}
            unit={unit}
            onKind={(kind) => onChange({ kinds: { ...file.kinds, [unit.sheetName]: kind } })}
          />
        ))}
      </ul>
    </section>
  )
}

function Sheet({ unit, onKind }: { unit: ParseUnit; onKind: (kind: MigrationKind) => void }) {
  const isKnown = unit.confidence > 0
  return (
    <li className="flex flex-col gap-2 px-3 py-2">
      <div className="flex items-center gap-3">
        <span className="min-w-0 flex-1 truncate">{unit.sheetName}</span>
        <span className="text-muted-foreground text-xs tabular-nums">
          {plural(unit.rowCount, 'record')}
        </span>
        <Select
          size="sm"
          className="w-60"
          aria-label={`What ${unit.sheetName} holds`}
          placeholder="Choose what it holds"
          options={kinds}
          value={isKnown ? unit.entity : null}
          onValueChange={onKind}
        />
      </div>
      <MessageList tone="destructive" messages={unit.errors} />
      <MessageList tone="warning" messages={unit.warnings} />
    </li>
  )
}
