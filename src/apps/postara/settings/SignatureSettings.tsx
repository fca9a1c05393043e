/*
 * Lists a mailbox's signatures and edits one as rich text. Name and default mark are React state,
 * but the text lives in the editor, which is filled once it is ready and read when saving. The
 * text is stored as HTML, and the list shows it as plain text.
 */
import type { Editor } from '@tiptap/core'
import { useRef, useState } from 'react'
import { RichTextEditor } from '#core/richText/RichTextEditor.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Field, OutsideField } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { textOfHtml } from '../compose/composeDraft.ts'
import { letterText, letterToolbar } from '../compose/letterText.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { type MailSignature, signatures } from '../records/snippets.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { RowList } from './RowList.tsx'

/**
 * What the editor starts with, one empty paragraph, until onEditorReady puts the real text in.
 */
const empty = { type: 'doc', content: [{ type: 'paragraph' }] } as const

export default function SignatureSettings() {
  const { t } = useMailLocale()
  const { accountId } = useMailAccounts()
  const { query } = signatures.useList(accountId)
  const [edited, setEdited] = useState<MailSignature | 'new'>()
  // Without an account the list gets an empty result and adding does nothing, so the dialog below
  // can count on an id. A signature without any text shows a dash, so its second line isn't blank.
  return (
    <>
      <RowList
        query={accountId ? query : { data: [], error: null, refetch: () => {} }}
        empty={t('signatures.empty')}
        addLabel={t('signatures.add')}
        nameOf={({ name }) => name}
        onAdd={() => accountId && setEdited('new')}
        onEdit={setEdited}
        onRemove={({ id }) => signatures.remove(id)}
      >
        {(row) => (
          <>
            <span className="flex items-center gap-2">
              {row.name}
              {row.is_default && <Badge tone="primary">{t('signatures.usual')}</Badge>}
            </span>
            <span className="block truncate text-muted-foreground text-xs">
              {textOfHtml(row.content) || '—'}
            </span>
          </>
        )}
      </RowList>
      {edited && accountId && (
        <SignatureDialog
          accountId={accountId}
          signature={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

function SignatureDialog({
  accountId,
  signature,
  onClose,
}: {
  accountId: string
  signature?: MailSignature
  onClose: () => void
}) {
  const { t } = useMailLocale()
  const [name, setName] = useState(signature?.name ?? '')
  const [isDefault, setDefault] = useState(signature?.is_default ?? false)
  // A ref, because the text is needed only on saving and typing shouldn't render the dialog again.
  // It is undefined until the editor is ready.
  const editor = useRef<Editor>(undefined)
  const save = async () => {
    if (!name.trim()) return { name: t('common.nameMissing') }
    // An empty editor would still give markup for its empty paragraph, so isEmpty is asked first
    // and '' is stored instead. An editor that isn't ready gives '' as well.
    const values = {
      name: name.trim(),
      is_default: isDefault,
      content: editor.current?.isEmpty ? '' : (editor.current?.getHTML() ?? ''),
    }
    // Both calls send all three values; the account goes along only for a new signature.
    if (signature) await signatures.update({ id: signature.id, ...values })
    else await signatures.add({ account_id: accountId, ...values })
    onClose()
  }
  return (
    <FormDialog
      title={t(signature ? 'signatures.edit' : 'signatures.add')}
      onSubmit={save}
      onClose={onClose}
      size="lg"
    >
      <Field label={t('common.name')} name="name" className="col-span-full">
        <Input value={name} onValueChange={setName} autoFocus />
      </Field>
      <OutsideField>
        <div className="col-span-full min-h-32">
          <RichTextEditor
            content={empty as never}
            label={t('signatures.text')}
            kit={letterText}
            toolbar={letterToolbar}
            onEditorReady={(made) => {
              // Kept for save, which has no other way to reach the text.
              editor.current = made
              // The signature is HTML, whereas the content above is a document object, so it is
              // set here, where the editor can parse it. A new signature sets '', which leaves it
              // empty.
              made.commands.setContent(signature?.content ?? '')
            }}
          />
        </div>
      </OutsideField>
      <Switch label={t('signatures.makeUsual')} checked={isDefault} onCheckedChange={setDefault} />
    </FormDialog>
  )
}
