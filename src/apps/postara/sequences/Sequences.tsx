/*
 * Lists the sequences of the user's own mailbox, opens one in SequenceDetail and lets a new one be
 * named. Sequences, steps and enrollments are loaded as three lists under the same account id and
 * joined by summarizeSequences on each render. The rest of the view follows from the mailbox state
 * and openId: samples in demo mode, a request for a mailbox if there is none of one's own, the
 * detail if openId matches a row, and otherwise the list.
 */
import { ListOrdered, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { NeedsMailbox } from '../parts/NeedsMailbox.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { SampleSequences } from './SampleSequences.tsx'
import { SequenceDetail } from './SequenceDetail.tsx'
import { SequenceStatusBadge } from './SequenceStatusBadge.tsx'
import { enrollments, sequenceSteps, sequences, summarizeSequences } from './sequences.ts'

/** Letters that follow each other until somebody answers. */
export default function Sequences() {
  const { t } = useMailLocale()
  const { accountId, isOwn, demoMode } = useMailAccounts()
  // Null whenever the chosen mailbox is not the user's own, so the three lists below are never
  // asked for somebody else's account id.
  const own = isOwn ? accountId : null
  const { query } = sequences.useList(own)
  const { rows: steps } = sequenceSteps.useList(own)
  const { rows: people } = enrollments.useList(own)
  const [openId, setOpenId] = useState<string>()
  const [isNaming, setNaming] = useState(false)
  // The early returns come after all the hooks, which React must see in the same order on each
  // render. Demo mode is checked first, so the samples also appear when there is no mailbox of
  // one's own.
  if (demoMode) return <SampleSequences />
  if (!own) return <NeedsMailbox />
  const summaries = summarizeSequences(query.data ?? [], steps, people)
  // Looked up anew from fresh summaries, so the detail follows changes to its rows. An id that
  // matches nothing, such as that of a deleted sequence, falls back to the list.
  const open = summaries.find(({ sequence }) => sequence.id === openId)
  if (open)
    return (
      <SequenceDetail
        summary={open}
        steps={steps}
        people={people}
        onBack={() => setOpenId(undefined)}
      />
    )
  // QueryView gets the raw query to judge whether there is anything to show, while the rows are
  // drawn from the summaries, which carry the counts. The completion figure is left out while
  // nobody is enrolled, as 0 % would say little there.
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max gap-3 overflow-y-auto p-6">
      <Button className="w-fit" onClick={() => setNaming(true)}>
        <Plus aria-hidden />
        {t('sequences.add')}
      </Button>
      <QueryView
        query={query}
        failure={t('sequences.failed')}
        isEmpty={(rows) => rows.length === 0}
        empty={
          <EmptyState
            icon={ListOrdered}
            title={t('sequences.emptyTitle')}
            description={t('sequences.emptyDesc')}
          />
        }
      >
        {() => (
          <ul className="divide-y rounded-lg border">
            {summaries.map(
              ({ sequence, status, enrolled, replyRatePct, stepCount, completionPct }) => (
                <li key={sequence.id}>
                  <button
                    type="button"
                    onClick={() => setOpenId(sequence.id)}
                    className="flex w-full items-center gap-3 px-4 py-3 text-start hover:bg-muted"
                  >
                    <span className="min-w-0 flex-1">
                      <span className="flex items-center gap-2">
                        <span className="truncate font-medium">{sequence.name}</span>
                        <SequenceStatusBadge status={status} />
                      </span>
                      <span className="text-muted-foreground text-xs">
                        {t('sequences.figures', {
                          enrolled,
                          replies: replyRatePct,
                          steps: stepCount,
                        })}
                      </span>
                    </span>
                    {enrolled > 0 && (
                      <span className="text-muted-foreground tabular-nums">{completionPct} %</span>
                    )}
                  </button>
                </li>
              ),
            )}
          </ul>
        )}
      </QueryView>
      {isNaming && (
        <NameDialog accountId={own} onClose={() => setNaming(false)} onMade={setOpenId} />
      )}
    </div>
  )
}

function NameDialog({
  accountId,
  onClose,
  onMade,
}: {
  accountId: string
  onClose: () => void
  /**
   * Receives the id of the new sequence; the parent stores it as openId, so the detail opens as
   * soon as the list holds that row.
   */
  onMade: (id: string) => void
}) {
  const { t } = useMailLocale()
  const [name, setName] = useState('')
  const save = async () => {
    // A name of spaces alone is refused under the key of the name field, before anything is
    // written.
    if (!name.trim()) return { name: t('common.nameMissing') }
    // The dialog waits for the stored row because its id is needed to open it. If add rejects, the
    // dialog stays and keeps the typed name.
    const { id } = await sequences.add({ account_id: accountId, name: name.trim() })
    onClose()
    onMade(id)
  }
  return (
    <FormDialog title={t('sequences.add')} onSubmit={save} onClose={onClose} size="sm">
      <Field label={t('common.name')} name="name">
        <Input value={name} onValueChange={setName} autoFocus />
      </Field>
    </FormDialog>
  )
}
