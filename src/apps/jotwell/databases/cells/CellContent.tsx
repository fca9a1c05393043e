import { CircleAlert, Sigma } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { formulaResult, formulaResultText } from '#lib/databases/formulas.ts'
import {
  type DatabaseProperty,
  findOption,
  type LinkedTables,
  optionOf,
  rowTitle,
} from '#lib/databases/model.ts'
import { cellText, notLoaded } from '#lib/databases/propertyTypes.ts'
import { type FormulaValue, isFormulaError } from '#lib/formula/values.ts'
import { clamp } from '#lib/number.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import { RowTick } from '../table/RowTick.tsx'
import { linkOf } from './linkOf.ts'
import { Stars } from './Stars.tsx'
import './cells.css'

interface CellContentProps {
  property: DatabaseProperty
  value: unknown
  linked: LinkedTables
}

/** A cell as it is read. Only the cell that is being changed has an editor. */
export function CellContent({ property, value, linked }: CellContentProps) {
  switch (property.type) {
    case 'checkbox':
      return <Tick isOn={value === true} />
    case 'rating':
      return <Stars property={property} value={value} />
    case 'select':
    case 'multiselect': {
      const ids = property.type === 'select' ? [value] : readList(value)
      const options = ids.flatMap((id) => findOption(property, id) ?? [])
      return <Chips items={options.map(({ id, name, color }) => [id, name, color])} />
    }
    case 'relation': {
      const table = linked.get(readText(optionOf(property, 'relatedDatabaseId'), ''))
      const ids = readList(value).map(String)
      return <Chips items={ids.map((id) => [id, table ? rowTitle(table, id) : '…', 'gray'])} />
    }
    case 'attachment':
      return <Files files={readList(value)} />
    case 'formula':
      return <FormulaCell property={property} value={value as FormulaValue} />
    case 'rollup':
      return <RollupCell property={property} value={value} />
    case 'progress':
      return <ProgressCell property={property} value={value} />
    default:
      return <Written property={property} value={value} linked={linked} />
  }
}

const Tick = ({ isOn }: { isOn: boolean }) => (
  <span data-box className="mx-auto">
    <RowTick isOn={isOn} />
  </span>
)

const Chips = ({
  items,
}: {
  items: readonly (readonly [id: string, name: string, color: string])[]
}) => (
  <span className="flex min-w-0 gap-1 overflow-hidden">
    {items.map(([id, name, color]) => (
      <TagChip key={id} color={color}>
        <span className="truncate">{name}</span>
      </TagChip>
    ))}
  </span>
)

function Files({ files }: { files: readonly unknown[] }) {
  const clip = <span className="cell-clip size-3 shrink-0 text-muted-foreground" />
  if (files.length === 0) return clip
  return (
    <span className="flex min-w-0 gap-1 overflow-hidden">
      {files.map((file, index) => {
        const { name, url } = readObject(file)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same address may stand there twice.
          <TagChip key={index} color="gray">
            {clip}
            <span className="truncate">
              {readText(name, '') || readText(url, '') || readText(file, '')}
            </span>
          </TagChip>
        )
      })}
    </span>
  )
}

const faint = 'text-muted-foreground/70'
const figures = 'min-w-0 truncate tabular-nums'
/** Figures stand below each other, by their last digits. */
const inColumn = 'in-[[role=gridcell]]:ml-auto'

function FormulaCell({ property, value }: { property: DatabaseProperty; value: FormulaValue }) {
  const result = formulaResult(value ?? null)
  const formula = readText(optionOf(property, 'formula'), '')
  if (result.error) {
    return (
      <span
        title={`${result.error}\nFormula: ${formula}`}
        className="flex items-center gap-1 text-destructive"
      >
        <CircleAlert aria-hidden className="size-3.5" /> Error
      </span>
    )
  }
  return (
    <span title={formula} className="flex min-w-0 flex-1 items-center gap-1.5">
      <span aria-hidden className="shrink-0 text-muted-foreground/70 italic">
        ƒ
      </span>
      <span className={cn(figures, result.type === 'number' && inColumn)}>
        {formulaResultText(result)}
      </span>
    </span>
  )
}

function RollupCell({ property, value }: { property: DatabaseProperty; value: unknown }) {
  if (!optionOf(property, 'relationPropertyId') || !optionOf(property, 'aggregation')) {
    return (
      <span className={cn('flex items-center gap-1.5 italic', faint)}>
        <Sigma aria-hidden className="size-3" /> Not configured
      </span>
    )
  }
  const isWaiting = isFormulaError(value) && value.message === notLoaded.message
  return (
    <span className={cn(figures, typeof value === 'number' && inColumn)}>
      {isWaiting ? '...' : cellText(property, value)}
    </span>
  )
}

function ProgressCell({ property, value }: { property: DatabaseProperty; value: unknown }) {
  if (typeof value !== 'number') return null
  const share = clamp(value, 0, 100)
  return (
    <span className="flex min-w-0 flex-1 items-center gap-2 tabular-nums">
      {readText(optionOf(property, 'progressDisplay'), 'bar') === 'bar' && (
        <span aria-hidden className="h-1.5 max-w-48 flex-1 overflow-hidden rounded-full bg-accent">
          <span
            style={{ width: `${share}%` }}
            className={cn('block h-full', share === 100 ? 'bg-success' : 'bg-primary-fill')}
          />
        </span>
      )}
      <span className="text-xs">{cellText(property, value)}</span>
    </span>
  )
}

/** What an empty cell says of itself. */
const hints: Record<string, string> = { title: 'Untitled', date: 'Pick a date' }

function Written({ property, value, linked }: CellContentProps): ReactNode {
  const { type } = property
  const text = cellText(property, value, linked)
  if (!text) return hints[type] && <span className={faint}>{hints[type]}</span>
  const isContact = type === 'url' || type === 'email' || type === 'phone'
  const link = isContact ? linkOf(type, value) : undefined
  return (
    <>
      <span
        dir="auto"
        title={text.length > 16 ? text : undefined}
        className={cn(
          'min-w-0 truncate',
          type === 'number' && typeof value === 'number' && `tabular-nums ${inColumn}`,
          type === 'title' && 'font-medium',
          link && 'text-primary underline decoration-primary/40 underline-offset-3',
        )}
      >
        {text}
      </span>
      {link && (
        <a
          href={link}
          target={type === 'url' ? '_blank' : undefined}
          rel="noreferrer"
          tabIndex={-1}
          aria-label="Open link"
          className="ml-auto hidden shrink-0 rounded-sm p-1 text-muted-foreground hover:bg-accent group-hover/row:block pointer-coarse:block"
        >
          <span className="cell-leave block size-3.5" />
        </a>
      )}
    </>
  )
}
