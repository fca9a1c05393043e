import {
  ArrowLeft,
  Ban,
  CheckCheck,
  ClipboardCheck,
  Play,
  RotateCcw,
  Send,
  Snowflake,
} from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { PageHeader, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { type FinanceItem, useItems } from '../items/useItems.ts'
import { useWarehouses } from '../kit/pickers.tsx'
import { signClass, signed } from '../kit/stock.ts'
import { CountStatusBadge } from './CountStatusBadge.tsx'
import { computeCountVariances, summariseCount, validateStockCount } from './countRules.ts'
import {
  type CountEntry,
  freezeStockCount,
  moveCountStatus,
  postStockCount,
  type StockCount,
  type StockCountLine,
  saveCountEntries,
  useCountLines,
} from './counts.ts'

interface StocktakeDetailProps {
  count: StockCount
  onClose: () => void
}

export function StocktakeDetail({ count, onClose }: StocktakeDetailProps) {
  const query = useCountLines(count.id)
  return (
    <QueryView query={query} failure="The stocktake could not be loaded.">
      {(lines) => <CountSheet key={count.id} count={count} lines={lines} onClose={onClose} />}
    </QueryView>
  )
}

type Typed = Record<string, { counted: string; note: string }>

const typedOf = ({ counted_quantity, note }: StockCountLine) => ({
  counted: numberText(counted_quantity),
  note: note ?? '',
})

function CountSheet({ count, lines, onClose }: StocktakeDetailProps & { lines: StockCountLine[] }) {
  const { id, status, count_number, blind_count } = count
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const { items } = useItems()
  const { nameOf } = useWarehouses()
  const mayEdit = useMay('purchases.edit')
  const mayApprove = useMay('purchases.approve')
  const mayPost = useMay('purchases.post')
  const [search, setSearch] = useState('')
  const byId = useMemo(() => new Map(items.map((item) => [item.id, item])), [items])
  const canCount = mayEdit && (status === 'draft' || status === 'in_progress')
  const hidesExpected = blind_count && canCount
  // What was counted on paper is typed in later, when some of it is sold.
  const isLate = canCount && localToday() > count.count_date
  const [countedOn, setCountedOn] = useState<Day | null>(isLate ? count.count_date : null)
  // Only what differs from what is stored, so that others can count the other lines meanwhile.
  const [typed, setTyped] = useState<Typed>({})
  const latest = useRef(typed)
  latest.current = typed
  // What is stored is anyone's to correct. Sent again, it would take their correction back.
  const stored = useRef(new WeakSet<Typed[string]>())
  // biome-ignore lint/correctness/useExhaustiveDependencies: the lines were read again, and hold what was stored.
  useEffect(
    () =>
      setTyped((now) =>
        Object.fromEntries(Object.entries(now).filter(([, entry]) => !stored.current.has(entry))),
      ),
    [lines],
  )

  const entries = (): CountEntry[] =>
    lines.flatMap((line) => {
      const entry = latest.current[line.id]
      if (!entry || !canCount || stored.current.has(entry)) return []
      const counted_quantity = typedNumber(entry.counted)
      const note = entry.note.trim() || null
      if (counted_quantity === line.counted_quantity && note === line.note) return []
      return [{ line_id: line.id, counted_quantity, note }]
    })
  const save = async () => {
    const sent = Object.values(latest.current)
    const changed = entries()
    if (changed.length > 0) await saveCountEntries(id, changed, countedOn ?? undefined)
    for (const entry of sent) stored.current.add(entry)
  }
  const saveLatest = useRef(save)
  saveLatest.current = save
  useEffect(() => () => void saveLatest.current().catch(() => {}), [])

  const current = lines.map((line) => {
    const entry = typed[line.id] ?? typedOf(line)
    return {
      line_id: line.id,
      item_id: line.item_id,
      expected_quantity: line.expected_quantity,
      expected_unit_cost: line.expected_unit_cost,
      counted_quantity: typedNumber(entry.counted),
    }
  })
  const variances = computeCountVariances(current)
  const summary = summariseCount(variances)
  const [problem] = validateStockCount(count, current, {
    forPosting: true,
    requireFrozen: true,
    frozen: count.frozen_at !== null,
  })
  const move = (to: string) => async () => {
    await save()
    await moveCountStatus(id, status, to)
  }

  const commands: (Command & { isMain?: boolean })[] = [
    {
      id: 'count.cancel',
      label: 'Cancel count',
      icon: Ban,
      available: mayEdit && !['posted', 'cancelled', 'approved'].includes(status),
      run: async () => {
        const agreed = await confirm({
          title: `Cancel ${count_number}?`,
          description: 'Nothing is posted, and the count is closed.',
          confirmLabel: 'Cancel count',
          cancelLabel: 'Keep counting',
        })
        if (agreed) await moveCountStatus(id, status, 'cancelled')
      },
    },
    {
      id: 'count.freeze',
      label: status === 'draft' ? 'Start counting' : 'Refresh expected',
      icon: status === 'draft' ? Play : Snowflake,
      available: canCount,
      isMain: status === 'draft',
      run: async () => {
        await save()
        await freezeStockCount(id)
      },
    },
    {
      id: 'count.counted',
      label: 'Finish counting',
      icon: ClipboardCheck,
      available: status === 'in_progress' && mayEdit && summary.uncounted_lines === 0,
      isMain: true,
      run: move('counted'),
    },
    {
      id: 'count.again',
      label: 'Count again',
      icon: RotateCcw,
      available: status === 'counted' && mayEdit,
      run: move('in_progress'),
    },
    {
      id: 'count.approve',
      label: 'Approve',
      icon: CheckCheck,
      available: status === 'counted' && mayApprove,
      isMain: true,
      run: move('approved'),
    },
    {
      id: 'count.reopen',
      label: 'Take approval back',
      icon: RotateCcw,
      available: status === 'approved' && mayEdit,
      run: move('counted'),
    },
    {
      id: 'count.post',
      label: 'Post differences',
      icon: Send,
      available: status === 'approved' && mayPost && !problem,
      isMain: true,
      run: () => postStockCount(id, formats.money),
    },
  ]

  return (
    <>
      <PageHeader
        title={
          <span className="flex items-center gap-2">
            <IconButton icon={ArrowLeft} label="All stocktakes" size="icon-sm" onClick={onClose} />
            {count_number}
          </span>
        }
        aside={<CountStatusBadge status={status} />}
        description={`${nameOf(count.warehouse_id)} · ${formats.day(count.count_date)}${count.notes ? ` · ${count.notes}` : ''}`}
        actions={commands
          .filter(
            ({ available, id: command }) =>
              available || (command === 'count.counted' && status === 'in_progress'),
          )
          .map(({ isMain, ...command }) => (
            <CommandButton
              key={command.id}
              size="sm"
              variant={isMain ? 'default' : 'outline'}
              command={command}
            />
          ))}
      />
      <FigureRow>
        <Figure
          label="Counted"
          value={`${summary.counted_lines} of ${summary.total_lines}`}
          detail={hidesExpected ? undefined : `${summary.matching_lines} as expected`}
        />
        <Figure
          label="Found"
          value={hidesExpected ? '•••' : formats.money(summary.total_gain_value)}
        />
        <Figure
          label="Missing"
          value={hidesExpected ? '•••' : formats.money(-summary.total_loss_value)}
        />
        <Figure
          label="Net difference"
          value={hidesExpected ? '•••' : signed(summary.total_variance_value, formats.money)}
        />
      </FigureRow>
      {lines.length > 10 && (
        <Toolbar>
          <SearchField label="Search items to count" value={search} onValueChange={setSearch} />
        </Toolbar>
      )}
      {isLate && (
        <Notice
          title="When were these goods counted?"
          actions={
            <DatePicker
              aria-label="Counted on"
              className="w-40"
              min={count.count_date}
              max={localToday()}
              value={countedOn}
              onValueChange={setCountedOn}
            />
          }
        >
          What you type is compared with the stock at the end of that day.
        </Notice>
      )}
      {status === 'approved' && problem && <Notice tone="warning">{problem.message}</Notice>}
      <div className="@container min-h-40 shrink overflow-auto rounded-lg border bg-card">
        <table className="w-full min-w-[38rem] table-fixed [&_td]:h-11 [&_td]:px-3 [&_th]:h-9 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
          <thead className="sticky top-0 z-10 bg-card shadow-[0_1px_0_var(--border)]">
            <tr className="text-left">
              <th>Item</th>
              <th className="w-20 text-right">Expected</th>
              <th className="w-24 @max-3xl:hidden text-right">Unit cost</th>
              <th className="w-24 text-right">Counted</th>
              <th className="w-24 text-right">Difference</th>
              <th className="w-24 text-right">Value</th>
              <th className="w-32 @3xl:w-48">Note</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {lines.map((line, index) => {
              const item = byId.get(line.item_id)
              if (!matchesSearch(search, [item?.name, item?.sku])) return null
              return (
                <CountRow
                  key={line.id}
                  line={line}
                  item={item}
                  variance={variances[index]!}
                  value={typed[line.id] ?? typedOf(line)}
                  canCount={canCount}
                  hidesExpected={hidesExpected}
                  formats={formats}
                  onChange={(changes) =>
                    setTyped((before) => ({
                      ...before,
                      [line.id]: { ...(before[line.id] ?? typedOf(line)), ...changes },
                    }))
                  }
                  onLeave={() => void save().catch(() => {})}
                />
              )
            })}
          </tbody>
        </table>
      </div>
    </>
  )
}

interface CountRowProps {
  line: StockCountLine
  item: FinanceItem | undefined
  variance: ReturnType<typeof computeCountVariances>[number]
  value: Typed[string]
  canCount: boolean
  hidesExpected: boolean
  formats: ReturnType<typeof useFinanceFormats>
  onChange: (changes: Partial<Typed[string]>) => void
  onLeave: () => void
}

function CountRow({
  line,
  item,
  variance: { is_counted, variance_quantity, variance_value },
  value,
  canCount,
  hidesExpected,
  formats,
  onChange,
  onLeave,
}: CountRowProps) {
  const name = item?.name ?? line.item_id
  const figure = 'whitespace-nowrap text-right tabular-nums'
  const shows = is_counted && !hidesExpected
  return (
    <tr>
      <td>
        <span className="block truncate" title={name}>
          {name}
        </span>
        {item?.sku && <span className="block text-muted-foreground text-xs">{item.sku}</span>}
      </td>
      <td className={figure}>{hidesExpected ? '•••' : formats.figure(line.expected_quantity)}</td>
      <td className={`${figure} @max-3xl:hidden`}>{formats.price(line.expected_unit_cost)}</td>
      <td>
        <NumericInput
          aria-label={`Counted quantity for ${name}`}
          step="0.0001"
          placeholder="—"
          className="[&_input]:text-right"
          disabled={!canCount}
          value={value.counted}
          onChange={(counted) => onChange({ counted })}
          onLeave={onLeave}
        />
      </td>
      <td className={`${figure} ${shows ? signClass(variance_quantity) : ''}`}>
        {!shows ? '—' : `${variance_quantity > 0 ? '+' : ''}${formats.figure(variance_quantity)}`}
      </td>
      <td className={`${figure} ${shows ? signClass(variance_value) : ''}`}>
        {shows ? signed(variance_value, formats.money) : '—'}
      </td>
      <td>
        <Input
          aria-label={`Stocktake note for ${name}`}
          placeholder="Reason…"
          disabled={!canCount}
          value={value.note}
          onValueChange={(note) => onChange({ note })}
          onBlur={onLeave}
        />
      </td>
    </tr>
  )
}
