/*
 * Lists the snippets of the current mailbox and lets them be added, edited or removed. One piece
 * of state decides what is open: nothing, a new snippet, or the row being edited. The dialog hands
 * its draft to validateSnippet before it writes, and closing clears that state and unmounts it, so
 * the next opening starts from a fresh draft.
 */
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { type MailSnippet, snippets } from '../records/snippets.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { RowList } from './RowList.tsx'
import { validateSnippet } from './validation.ts'

/**
 * With no account the list is handed an empty, settled result, adding does nothing and the dialog
 * isn't drawn, so nothing is written without a mailbox to own it. The preview joins lines before
 * it cuts at 140 characters: "Hi", an empty line and "Ann" show as "Hi Ann", and a blank body
 * shows a dash.
 */
export default function SnippetSettings() {
  const { t } = useMailLocale()
  const { accountId } = useMailAccounts()
  const { query, rows } = snippets.useList(accountId)
  const [edited, setEdited] = useState<MailSnippet | 'new'>()
  return (
    <>
      <RowList
        query={accountId ? query : { data: [], error: null, refetch: () => {} }}
        empty={t('snippets.empty')}
        addLabel={t('snippets.add')}
        nameOf={({ name }) => name}
        onAdd={() => accountId && setEdited('new')}
        onEdit={setEdited}
        onRemove={({ id }) => snippets.remove(id)}
      >
        {({ name, subject, body, category }) => (
          <>
            <span className="flex items-center gap-2">
              {name}
              {category === 'template' && <Badge>{t('snippets.template')}</Badge>}
            </span>
            {subject && (
              <span className="block truncate text-xs">{t('snippets.subject', { subject })}</span>
            )}
            <span className="block truncate text-muted-foreground text-xs">
              {body
                .replace(/\s*\n\s*/g, ' ')
                .slice(0, 140)
                .trim() || '—'}
            </span>
          </>
        )}
      </RowList>
      {edited && accountId && (
        <SnippetDialog
          accountId={accountId}
          existing={rows}
          snippet={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

interface SnippetDialogProps {
  accountId: string
  existing: readonly MailSnippet[]
  /**
   * Absent when a new snippet is made; its presence is what makes save update instead of add.
   */
  snippet?: MailSnippet
  onClose: () => void
}

function SnippetDialog({ accountId, existing, snippet, onClose }: SnippetDialogProps) {
  const { t, locale } = useMailLocale()
  // Filled from the snippet at mount alone, so a refetch of the list doesn't overwrite what is
  // being typed.
  const [draft, setDraft] = useState({
    name: snippet?.name ?? '',
    subject: snippet?.subject ?? '',
    body: snippet?.body ?? '',
  })
  const save = async () => {
    // The snippet's own id is left out of the name check, or saving it under its old name would
    // count as a duplicate. The first message is the one thrown, and the throw skips both the
    // write and onClose.
    const [wrong] = validateSnippet({ ...draft, existing, ignoreId: snippet?.id })
    if (wrong) throw new Error(wrong)
    // The category follows from the subject at each save: "Hello" gives a template, blank or
    // spaces give a snippet, so clearing the subject of a template turns it back.
    const values = {
      ...draft,
      name: draft.name.trim(),
      category: draft.subject.trim() ? 'template' : 'snippet',
    }
    if (snippet) await snippets.update({ id: snippet.id, ...values })
    else await snippets.add({ account_id: accountId, ...values })
    onClose()
  }
  const text = (key: keyof typeof draft) => ({
    value: draft[key],
    onValueChange: (value: string) => setDraft({ ...draft, [key]: value }),
  })
  return (
    <FormDialog
      title={t(snippet ? 'snippets.edit' : 'snippets.add')}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label={t('common.name')}>
        <Input maxLength={80} autoFocus {...text('name')} />
      </Field>
      <Field label={t('compose.subject')} optional help={t('snippets.subjectHelp')}>
        <Input maxLength={200} {...text('subject')} />
      </Field>
      <Field
        label={t('snippets.body')}
        className="col-span-full"
        help={`${t('snippets.bodyHelp')} ${draft.body.length.toLocaleString(locale)} / 20,000`}
      >
        <Textarea
          rows={6}
          value={draft.body}
          onChange={({ target }) => setDraft({ ...draft, body: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
