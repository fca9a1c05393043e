/*
 * Draws the inside of a card for one record, from the coloured edge and title down to the buttons
 * in the footer. What appears is decided by `look`, whose functions turn the row into texts, facts
 * and numbers, some with the help of `told`, which writes names, money and days. Optional parts
 * that `look` leaves out are skipped, as are lists that come out empty. The card does not save
 * anything itself: buttons run the commands handed in, and the slider passes its change to
 * `onChange`.
 */
import { type ReactNode, useState } from 'react'
import { choiceOf, type Register } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import type { ModuleEntry } from '../records/asRegister.ts'
import type { CardLook, Fact, Told } from '../records/cardLook.ts'

interface RecordCardProps {
  row: ModuleEntry
  look: CardLook<ModuleEntry>
  register: Register<ModuleEntry>
  status: ReactNode
  /**
   * Shown in the order given; ModulePage puts those that vanish once pressed first.
   */
  next: Command[]
  told: Told
  /** Saves what is changed on the card itself; missing for whoever may not. */
  onChange?: (change: object) => unknown
}

/**
 * Class names have to stand here in full, as Tailwind only generates those it finds as whole
 * strings in the source. One put together as `bg-${edge}` could be missing from the styles.
 */
const edges = {
  destructive: 'bg-destructive',
  warning: 'bg-warning',
  primary: 'bg-primary',
}

/** One record as its kind describes it. What can be done next stands at the foot. */
export function RecordCard({ row, look, register, status, next, told, onChange }: RecordCardProps) {
  const [isOpen, setOpen] = useState(false)
  const edge = look.edge?.(row, told.today)
  // Dropping empty entries before the join keeps the separator from standing alone: `['Sales', '',
  // 'Berlin']` becomes "Sales · Berlin". The same filter lets `facts` and `details` use conditions
  // that yield nothing, and a count of 0 then hides the whole part.
  const under = look.under(row, told).filter(Boolean)
  const facts = (look.facts?.(row, told) ?? []).filter(Boolean)
  const details = (look.details?.(row, told) ?? []).filter(Boolean)
  // Checked below by its type, not by its truth, so that a bar at 0 is still drawn while a missing
  // one is not.
  const bar = look.bar?.(row)
  const text = look.text && row[look.text]
  // Label and tone come from the choices of the register's field with the same key. A value that
  // finds no choice is shown as it is stored, with the tone `outline`.
  const choices = (look.badges ?? []).map((key) => {
    const field = register.fields.find((each) => each.key === key)
    return { key, value: String(row[key] ?? ''), choice: choiceOf(field?.choices, row[key]) }
  })
  return (
    <>
      {edge && (
        <span aria-hidden className={cn('absolute inset-y-2 left-0 w-1 rounded-r', edges[edge])} />
      )}
      <div className="flex flex-wrap items-center gap-1.5">
        <h2 className="min-w-0 truncate font-medium">{look.title(row, told)}</h2>
        {(look.marks?.(row) ?? []).map((mark, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the marks of a kind keep their places.
          <FactText key={at} fact={mark} isBadge />
        ))}
      </div>
      {under.length > 0 && <p className="truncate text-muted-foreground">{under.join(' · ')}</p>}
      <div className="flex flex-wrap items-center gap-1.5">
        {status}
        {choices.map(({ key, value, choice }) => (
          <Badge key={key} tone={choice?.tone ?? 'outline'}>
            {choice?.label ?? value}
          </Badge>
        ))}
      </div>
      {text ? <p className="line-clamp-2 whitespace-pre-line">{String(text)}</p> : null}
      {look.scores && <Scores scores={look.scores(row)} />}
      {typeof bar === 'number' && (
        <Progress label={<span className="sr-only">Done</span>} value={bar} />
      )}
      {look.slider && (
        <ShareSlider
          key={String(row[look.slider])}
          value={Number(row[look.slider])}
          onSave={onChange && ((value) => onChange({ [look.slider!]: value }))}
        />
      )}
      {facts.length > 0 && (
        <ul className="flex flex-wrap gap-x-3 gap-y-1 text-muted-foreground text-xs">
          {facts.map((fact, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the facts of a kind keep their places.
            <li key={at} className="wrap-anywhere min-w-0">
              <FactText fact={fact} />
            </li>
          ))}
        </ul>
      )}
      {isOpen && (
        <div className="max-h-60 overflow-auto whitespace-pre-line rounded-md bg-muted p-2 text-xs">
          {details.join('\n')}
        </div>
      )}
      {/* As wide as the card again: only its first line leaves room for the menu. */}
      <footer className="relative z-1 mt-auto -mr-8 flex flex-wrap items-center gap-2 pt-1 text-muted-foreground text-xs">
        <span className="mr-auto">{ageOf(String(row.created_at), told)}</span>
        {/* Together, so that they stand in one line where that has room for them. */}
        <span className="ml-auto flex flex-wrap justify-end gap-2 empty:hidden">
          {details.length > 0 && (
            <Button variant="ghost" size="sm" onClick={() => setOpen(!isOpen)}>
              {isOpen ? 'Hide' : (look.detailsLabel ?? 'Details')}
            </Button>
          )}
          {next.map((command) => (
            <CommandButton key={command.id} command={{ ...command, icon: undefined }} size="sm" />
          ))}
        </span>
      </footer>
    </>
  )
}

/**
 * Keeps the position under the pointer apart from the saved value: moving changes only `moved`,
 * and `onSave` runs once the movement is committed, so a drag does not cause a write at every
 * step. Without `onSave` the slider is disabled and merely shows the share.
 */
function ShareSlider({
  value,
  onSave,
}: {
  value: number
  onSave: ((value: number) => unknown) | undefined
}) {
  // `useState` reads `value` on mount only. RecordCard therefore uses the saved value as the key:
  // when it changes, say from 40 to 55, the slider is mounted anew and starts at 55. Without that
  // key it would stay at 40.
  const [moved, setMoved] = useState(value)
  return (
    <Slider
      aria-label="Progress"
      className="relative z-1"
      min={0}
      max={100}
      step={5}
      value={moved}
      disabled={!onSave}
      onValueChange={setMoved}
      onValueCommitted={onSave}
    />
  )
}

/** Some kinds only know their day, so that no time tells who wrote them. */
const ageOf = (moment: string, { day }: Told) =>
  /T00:00:00(\+|Z)/.test(moment) ? day(moment.slice(0, 10)) : timeAgo(moment, new Date())

/**
 * The order of the checks counts: nothing, plain text, a link, and last a text with a tone. A fact
 * with an `href` never reaches the badge, so its tone is not used.
 */
function FactText({ fact, isBadge }: { fact: Fact; isBadge?: boolean }) {
  if (!fact) return null
  if (typeof fact === 'string') return <span>{fact}</span>
  if (fact.href) {
    // An address as somebody typed it: nothing but a page of the web is opened.
    return /^https?:\/\//i.test(fact.href) ? (
      <a
        href={fact.href}
        target="_blank"
        rel="noopener noreferrer"
        aria-label="Open the proof"
        className="relative z-1 text-primary"
      >
        {fact.text}
      </a>
    ) : null
  }
  // Marks beside the title are drawn as badges whatever their tone. Among the facts only `outline`
  // is, and that tone has no entry in `toneText`.
  return isBadge || fact.tone === 'outline' ? (
    <Badge tone={fact.tone}>{fact.text}</Badge>
  ) : (
    <span className={cn('font-medium', toneText[fact.tone])}>{fact.text}</span>
  )
}

/**
 * A tone not listed here gives undefined, and the text then keeps the surrounding colour. The
 * names stand in full for the same reason as in `edges`.
 */
const toneText: Partial<Record<string, string>> = {
  destructive: 'text-destructive',
  warning: 'text-warning',
  success: 'text-success',
  primary: 'text-primary',
}

/** Marks from 1 to 5, or scores of 100. */
function Scores({ scores }: { scores: readonly (readonly [string, number | null])[] }) {
  return (
    <dl className="grid grid-cols-[auto_1fr_auto] items-center gap-x-2 gap-y-1 text-xs">
      {scores.map(([label, score]) => {
        // The scale is guessed from each score by itself: up to 5 it is a mark out of 5, above
        // that a score out of 100. A 4 fills 4 / 5 = 80% of the bar, a 72 fills 72%. Null counts
        // as 0 here only to keep the sum valid, as its line is left out below.
        const most = (score ?? 0) > 5 ? 100 : 5
        // Marks out of 5 keep one colour. Scores out of 100 turn to success from 70 and to warning
        // from 40, so 69 is a warning and 39 is destructive.
        const share = ((score ?? 0) / most) * 100
        return (
          score !== null && (
            <div key={label} className="col-span-3 grid grid-cols-subgrid items-center">
              <dt className="text-muted-foreground">{label}</dt>
              <dd aria-hidden className="h-1 overflow-hidden rounded-full bg-accent">
                <div
                  style={{ width: `${share}%` }}
                  className={cn(
                    'h-full rounded-full',
                    most === 5
                      ? 'bg-primary'
                      : share >= 70
                        ? 'bg-success'
                        : share >= 40
                          ? 'bg-warning'
                          : 'bg-destructive',
                  )}
                />
              </dd>
              <dd className="tabular-nums">{score}</dd>
            </div>
          )
        )
      })}
    </dl>
  )
}
