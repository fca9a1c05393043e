import { Check, Pencil, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Badge } from '#core/ui/Badge.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readDay } from '#lib/day.ts'
import { findExtractionField } from '#lib/extraction/unifiedExtractionSchema.ts'
import type { ExtractionBlock } from '#lib/notes/extractionBlocks.ts'
import { capitalize } from '#lib/text.ts'
import { useEquity } from '../../../frame/EquityProvider.tsx'
import { choiceLabel } from '../../../intake/extraction/valueWords.ts'
import { ConfidenceBadge } from '../../../parts/ConfidenceBadge.tsx'
import type { ExtractionHit } from './previewExtractions.ts'

const readableKey = (field: string) =>
  findExtractionField(field)?.label ?? capitalize(field.replaceAll('_', ' '))

function useValueText() {
  const { format } = useEquity()
  return (value: unknown, field: string): string => {
    if (value === null || value === undefined || value === '') return '—'
    if (typeof value === 'boolean') return value ? 'Yes' : 'No'
    if (typeof value === 'number') return format.formatNumber(value)
    if (readDay(value) === value) return format.formatDate(value as string)
    if (typeof value !== 'string') return JSON.stringify(value)
    const isChoice = field === 'instrument_type' || findExtractionField(field)?.choices
    return isChoice ? choiceLabel(value) : value
  }
}

interface ExtractionHitCardProps {
  hit: ExtractionHit
  /** Saves a corrected value; without it nothing can be changed. */
  onCorrect?: (field: string, text: string) => Promise<void>
}

/** What was read from a document into one record. */
export function ExtractionHitCard({ hit, onCorrect }: ExtractionHitCardProps) {
  const { block, rowLabel, table } = hit
  const [correcting, run] = useBusy()
  const fields = Object.entries(block.extracted)
  return (
    <section className="rounded-lg border bg-card">
      <header className="flex items-center gap-2 border-b px-3 py-2">
        <span className="min-w-0 truncate font-medium">{rowLabel}</span>
        <span className="text-muted-foreground text-xs">{table.label}</span>
        <span className="ml-auto flex flex-wrap items-center gap-2">
          {block.record_confidence && <ConfidenceBadge level={block.record_confidence} />}
          <span className="text-muted-foreground text-xs">v{block.version}</span>
        </span>
      </header>
      {fields.length === 0 ? (
        <p className="px-3 py-4 text-muted-foreground">No fields recorded.</p>
      ) : (
        <dl className="divide-y">
          {fields.map(([field, value]) => (
            <ExtractionFieldRow
              key={field}
              field={field}
              value={value}
              block={block}
              disabled={correcting}
              onSave={
                onCorrect &&
                ((text, done) =>
                  run(async () => {
                    await onCorrect(field, text)
                    done()
                  }))
              }
            />
          ))}
        </dl>
      )}
    </section>
  )
}

interface ExtractionFieldRowProps {
  field: string
  value: unknown
  block: ExtractionBlock
  disabled: boolean
  onSave?: (text: string, done: () => void) => void
}

function ExtractionFieldRow({ field, value, block, disabled, onSave }: ExtractionFieldRowProps) {
  const valueText = useValueText()
  const [typed, setTyped] = useState<string>()
  const level = block.field_confidence?.[field]
  const source = block.field_sources?.[field]
  const isEdited = block.overrides?.some((override) => override.field === field)
  const label = readableKey(field)
  const edit = () => setTyped(value === null || value === undefined ? '' : String(value))
  const shown = useRef<HTMLButtonElement>(null)
  /** Back to the value, also for the keyboard. */
  const close = () => {
    flushSync(() => setTyped(undefined))
    shown.current?.focus()
  }
  const save = () => typed !== undefined && onSave?.(typed, close)

  return (
    <div className="group flex min-h-9 items-center gap-3 px-3 py-1">
      <dt className="flex w-52 shrink-0 items-center gap-1.5 text-muted-foreground">
        <span title={field} className="truncate">
          {label}
        </span>
        {level && <ConfidenceBadge level={level} />}
        {isEdited && (
          <Tooltip content="Manually corrected — the change is recorded in the extraction audit trail.">
            <span>
              <Badge tone="outline">edited</Badge>
            </span>
          </Tooltip>
        )}
        {source?.snippet && (
          <Tooltip
            content={
              <>
                <strong className="block">Source snippet</strong>“{source.snippet}”
                {source.page !== null && <span className="block">Page {source.page}</span>}
              </>
            }
          >
            <button type="button" className="text-primary text-xs">
              why?
            </button>
          </Tooltip>
        )}
      </dt>
      <dd className="flex min-w-0 flex-1 items-center gap-1">
        {typed === undefined ? (
          <>
            {onSave ? (
              <button
                ref={shown}
                type="button"
                title="Click to edit"
                // It takes the focus back while its own correction is still being read again.
                aria-disabled={disabled || undefined}
                onClick={() => disabled || edit()}
                className="min-w-0 truncate rounded-sm text-left hover:underline"
              >
                {valueText(value, field)}
              </button>
            ) : (
              <span className="min-w-0 truncate">{valueText(value, field)}</span>
            )}
            {onSave && (
              <IconButton
                icon={Pencil}
                size="icon-sm"
                label={`Edit ${label}`}
                disabled={disabled}
                onClick={edit}
                className="ml-auto not-group-hover:out-of-sight"
              />
            )}
          </>
        ) : (
          <>
            <Input
              autoFocus
              aria-label={label}
              value={typed}
              disabled={disabled}
              onValueChange={setTyped}
              onKeyDown={(event) => {
                if (event.key === 'Enter') save()
                if (event.key !== 'Escape') return
                // The preview around it stays open.
                event.stopPropagation()
                close()
              }}
              className="h-7 flex-1"
            />
            <IconButton
              icon={Check}
              size="icon-sm"
              label="Save value"
              busy={disabled}
              onClick={save}
            />
            <IconButton icon={X} size="icon-sm" label="Cancel edit" onClick={close} />
          </>
        )}
      </dd>
    </div>
  )
}

/** Where a reading comes from, in short. */
export function ExtractionHitSummary({ hit: { block, table } }: { hit: ExtractionHit }) {
  const { format } = useEquity()
  const { source_page, source_snippet } = block.provenance
  return (
    <div className="text-muted-foreground text-xs">
      <p>
        {table.label} · v{block.version} · Extracted: {format.formatDate(block.extracted_at)}
        {block.app_version && ` · App version: ${block.app_version}`}
        {source_page !== undefined && ` · Page: ${source_page}`}
      </p>
      {source_snippet && <p className="line-clamp-2">"{source_snippet}"</p>}
    </div>
  )
}
