/*
 * Shows built-in demo sequences as a list and, once one is clicked, as a read-only timeline of its
 * steps. The rows come straight from the demoSequences array, so nothing here reads or writes
 * records. The one piece of state is the id of the opened sequence: a click on a row sets it, and
 * the back button of the timeline clears it. The add button opens no dialog and just raises an
 * error toast with the connectFirst text.
 */
import { ArrowLeft, ListOrdered, Plus } from 'lucide-react'
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type DemoSequence, demoSequences } from '../demo/demoSequences.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { SequenceStatusBadge } from './SequenceStatusBadge.tsx'

/** What sequences look like, for whoever has no mailbox yet. */
export function SampleSequences() {
  const { t } = useMailLocale()
  const [openId, setOpenId] = useState<string>()
  // The state holds an id rather than the sequence itself. With no id set, or one that matches no
  // demo row, find gives undefined and the list is shown.
  const open = demoSequences.find(({ id }) => id === openId)
  if (open) return <SampleTimeline sequence={open} onBack={() => setOpenId(undefined)} />
  // The bar and the percentage divide completed by enrolled, so both are left out when nobody is
  // enrolled, which would otherwise be 0 / 0. With 18 completed of 48 enrolled the bar gets 0.375
  // and the text reads 38 %. The open and reply rates are passed to the text as the demo data
  // holds them.
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max gap-3 overflow-y-auto p-6">
      <span className="flex flex-wrap items-center gap-3">
        <Button onClick={() => toast.error(t('sequences.connectFirst'))}>
          <Plus aria-hidden />
          {t('sequences.add')}
        </Button>
        <span className="text-muted-foreground">{t('sequences.samples')}</span>
      </span>
      <ul className="divide-y rounded-lg border">
        {demoSequences.map(
          ({ id, name, status, enrolled, completed, openRate, replyRate, steps }) => (
            <li key={id}>
              <button
                type="button"
                onClick={() => setOpenId(id)}
                className="flex w-full items-center gap-3 px-4 py-3 text-start hover:bg-muted"
              >
                <ListOrdered aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                <span className="min-w-0 flex-1">
                  <span className="flex items-center gap-2">
                    <span className="truncate font-medium">{name}</span>
                    <SequenceStatusBadge status={status} />
                  </span>
                  <span className="text-muted-foreground text-xs">
                    {t('sequences.sampleFigures', {
                      enrolled,
                      opens: openRate,
                      replies: replyRate,
                      steps: steps.length,
                    })}
                  </span>
                  {enrolled > 0 && <Bar fraction={completed / enrolled} className="mt-1.5" />}
                </span>
                {enrolled > 0 && (
                  <span className="text-muted-foreground tabular-nums">
                    {Math.round((completed / enrolled) * 100)} %
                  </span>
                )}
              </button>
            </li>
          ),
        )}
      </ul>
    </div>
  )
}

/**
 * Draws the steps in array order and numbers them by position, so the first shows 1 whatever its
 * id is. The delay stands above a step from the second one on, as the first has no step before it
 * to wait for. A step with nothing sent gets a short note in place of its figures, because opened
 * / sent and replied / sent would have 0 as the divisor.
 */
function SampleTimeline({ sequence, onBack }: { sequence: DemoSequence; onBack: () => void }) {
  const { t } = useMailLocale()
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max gap-5 overflow-y-auto p-6">
      <header className="flex flex-wrap items-center gap-2">
        <IconButton variant="ghost" icon={ArrowLeft} label={t('common.back')} onClick={onBack} />
        <h2 className="font-semibold text-lg">{sequence.name}</h2>
        <SequenceStatusBadge status={sequence.status} />
      </header>
      <ol className="grid max-w-3xl gap-2">
        {sequence.steps.map(({ id, type, subject, delayDays, sent, opened, replied }, at) => (
          <li key={id} className="grid grid-cols-[2.5rem_1fr] gap-x-3 gap-y-2">
            {at > 0 && (
              <span className="col-span-2 w-10 text-center text-muted-foreground text-xs">
                +{delayDays}d
              </span>
            )}
            <span className="mx-auto grid size-6 place-items-center rounded-full bg-accent text-xs">
              {at + 1}
            </span>
            <div className="grid gap-2 rounded-lg border p-3">
              <p className="flex flex-wrap items-baseline justify-between gap-2">
                <span className="font-medium">{subject}</span>
                <span className="text-muted-foreground text-xs">{t(`sequences.type.${type}`)}</span>
              </p>
              {sent === 0 ? (
                <p className="text-muted-foreground text-xs">{t('sequences.notSent')}</p>
              ) : (
                <dl className="grid grid-cols-[5rem_1fr_3rem] items-center gap-x-3 gap-y-1 text-xs">
                  <Share label={t('analytics.sent')} part={1} text={String(sent)} />
                  <Share label={t('sequences.opened')} part={opened / sent} />
                  <Share label={t('sequences.person.replied')} part={replied / sent} />
                </dl>
              )}
            </div>
          </li>
        ))}
      </ol>
    </div>
  )
}

/**
 * Returns a fragment, so that its three elements fill the three columns of the surrounding dl
 * grid. The part is a fraction from which both bar and text are made: 31 opened of 120 sent is
 * about 0.258 and reads 26%. A given text replaces the percentage, which lets the sent row show a
 * plain count beside a full bar.
 */
const Share = ({ label, part, text }: { label: string; part: number; text?: string }) => (
  <>
    <dt>{label}</dt>
    <Bar fraction={part} />
    <dd className="text-end tabular-nums">{text ?? `${Math.round(part * 100)}%`}</dd>
  </>
)
