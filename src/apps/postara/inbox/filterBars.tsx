/*
 * Renders the two filter controls above a mail list: one row of chips for a single category, and a
 * popover of chips for quick filters that can be combined. Both take the current choice as props,
 * keep no state of their own and report each press through onChange, so the caller has to pass the
 * new choice back before a chip changes its look. The chips themselves come from the lists in
 * folders.ts.
 */
import { ListFilter, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { categories, type QuickFilter, quickFilters } from './folders.ts'

interface ChipProps {
  isOn: boolean
  /**
   * Without it the chip has no dot; the quick filters leave it out.
   */
  color?: string
  onClick: () => void
  children: ReactNode
}

/**
 * The pressed state is told to screen readers by aria-pressed, while the coloured dot is hidden
 * from them. With type "button" a press never submits a surrounding form.
 */
const Chip = ({ isOn, color, onClick, children }: ChipProps) => (
  <button
    type="button"
    aria-pressed={isOn}
    onClick={onClick}
    className={cn(
      'flex h-6 shrink-0 items-center gap-1 rounded-full border px-2 text-xs hover:bg-muted',
      isOn && 'border-transparent bg-primary-tint text-primary hover:bg-primary-tint',
    )}
  >
    {color && <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />}
    {children}
  </button>
)

const row = 'flex flex-wrap gap-1'

/** What programs send, by its kind; "all" without a choice. */
export function CategoryBar({
  active,
  onChange,
}: {
  /**
   * Undefined lights up the "all" chip. Pressing the lit category again sends the same key once
   * more and doesn't switch it off; only "all" does that.
   */
  active: string | undefined
  onChange: (category: string | undefined) => void
}) {
  const { t } = useMailLocale()
  return (
    <div className={row}>
      <Chip isOn={!active} onClick={() => onChange(undefined)}>
        {t('subheader.all')}
      </Chip>
      {categories.map(({ key, label, color }) => (
        <Chip key={key} isOn={active === key} color={color} onClick={() => onChange(key)}>
          {t(label)}
        </Chip>
      ))}
    </div>
  )
}

interface QuickFilterBarProps {
  /** How many threads of the folder pass each of them. */
  counts: Readonly<Record<string, number>>
  active: readonly QuickFilter[]
  onChange: (active: QuickFilter[]) => void
}

/** Narrows a list by what its threads are like. They add up. */
export function QuickFilterBar({ counts, active, onChange }: QuickFilterBarProps) {
  const { t } = useMailLocale()
  return (
    <Popover
      title={t('quickFilter.heading')}
      align="end"
      className="w-72"
      trigger={
        <IconButton
          variant="ghost"
          icon={ListFilter}
          label={t('quickFilter.heading')}
          className={active.length > 0 ? 'bg-primary-tint text-primary' : undefined}
        />
      }
    >
      <div className={row}>
        {quickFilters.map((key) => {
          // A press hands over a new array and leaves the given one as it is: with "unread" on,
          // pressing "starred" gives unread and starred, and pressing "unread" then leaves
          // starred. A count that is missing or 0 shows no number, 9999 shows in full, and 10000
          // becomes "9999+".
          const isOn = active.includes(key)
          return (
            <Chip
              key={key}
              isOn={isOn}
              onClick={() =>
                onChange(isOn ? active.filter((each) => each !== key) : [...active, key])
              }
            >
              {t(`quickFilter.${key}`)}
              {(counts[key] ?? 0) > 0 && (
                <span className="text-muted-foreground tabular-nums">
                  {counts[key]! >= 10_000 ? '9999+' : counts[key]}
                </span>
              )}
            </Chip>
          )
        })}
        {active.length > 0 && (
          <Chip isOn={false} onClick={() => onChange([])}>
            <X aria-hidden className="size-3" />
            {t('quickFilter.clearAll')}
          </Chip>
        )}
      </div>
    </Popover>
  )
}
