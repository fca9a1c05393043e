/*
 * Lists the begun letters of the mailbox in view, the last changed first. It joins two record
 * lists of the same account, the drafts and the sends, to leave out a draft whose letter is
 * already on its way. A click on a row turns the record into a compose draft and opens it under
 * its own id; the bin asks first and then deletes the record.
 */
import { FileText, Trash2 } from 'lucide-react'
import { defineRecords } from '#core/data/records.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { rowToDraft, textOfHtml } from '../compose/composeDraft.ts'
import { useCompose } from '../compose/useCompose.ts'
import { listTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { sends } from './sendMail.ts'

/**
 * The order and the limit work together: beyond 500 drafts it is the ones untouched for longest
 * that drop out.
 */
const drafts = defineRecords({
  table: 'postara_drafts',
  key: 'postara-drafts',
  scope: 'account_id',
  order: [['updated_at', 'desc']],
  atMost: 500,
})

/** Letters that were begun. */
export default function Drafts() {
  const { t, locale } = useMailLocale()
  const { accountId, demoMode } = useMailAccounts()
  const { restoreCompose } = useCompose()
  const { query } = drafts.useList(accountId)
  // One that was sent for later stands in the outbox.
  const leaving = sends
    .useList(accountId)
    .rows.filter(({ status }) => status === 'queued' || status === 'sending')
    .map(({ draft_id }) => draft_id)
  // A draft d1 with a queued send is hidden, and comes back if that send fails or is cancelled
  // while the draft still exists. Until the drafts have loaded, data stays undefined rather than
  // an empty list, so that loading is not taken for having no drafts.
  const data = demoMode ? [] : query.data?.filter(({ id }) => !leaving.includes(id))
  const remove = async (id: string) => {
    const question = { title: t('compose.discard'), confirmLabel: t('common.delete') }
    // Nothing is deleted unless the question is answered with yes.
    if (await confirm({ ...question, destructive: true })) await drafts.remove(id)
  }
  return (
    <QueryView
      query={{ ...query, data }}
      failure={t('drafts.failed')}
      isEmpty={(rows) => rows.length === 0}
      empty={
        <EmptyState
          icon={FileText}
          title={t('drafts.emptyTitle')}
          description={t('drafts.emptyDesc')}
        />
      }
    >
      {(rows) => (
        <ul className="min-h-0 flex-1 overflow-y-auto">
          {rows.map((row) => {
            const draft = rowToDraft(row)
            // Blind copies count too, so a draft with just a bcc still names somebody. With no
            // recipients at all this is an empty string, and the row shows the text for nobody
            // instead.
            const to = [...draft.to, ...draft.cc, ...draft.bcc]
              .map(({ name, email }) => name || email)
              .join(', ')
            return (
              <li key={row.id} className="flex items-center border-b pe-3 hover:bg-muted">
                <button
                  type="button"
                  onClick={() => restoreCompose(draft, row.id)}
                  className="grid min-w-0 flex-1 grid-cols-[12rem_1fr_auto] items-baseline gap-3 px-4 py-2.5 text-start"
                >
                  <span className="truncate text-muted-foreground">{to || t('drafts.nobody')}</span>
                  <span className="truncate">
                    <span className="font-medium">{draft.subject || t('list.noSubject')}</span>{' '}
                    <span className="text-muted-foreground">
                      {textOfHtml(draft.body).slice(0, 140)}
                    </span>
                  </span>
                  <time className="text-muted-foreground text-xs">
                    {listTime(row.updated_at, locale)}
                  </time>
                </button>
                <IconButton
                  variant="ghost"
                  size="icon-sm"
                  icon={Trash2}
                  label={t('drafts.delete', { subject: draft.subject })}
                  onClick={() => remove(row.id)}
                />
              </li>
            )
          })}
        </ul>
      )}
    </QueryView>
  )
}
