/*
 * Shows who else may work in a mailbox and lets its owner invite or remove somebody. The list
 * query fetches the delegate rows first and then their profiles, and puts the two together by user
 * id, so that a row has a name or an address to show. List and dialog pass no data to each other:
 * inviting and removing both name postara_delegates as changed, which is the table the query says
 * it reads. The dialog is mounted only while somebody is being added, so it opens with fresh
 * fields.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readBoolean, readObject } from '#lib/read.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { OwnPanel } from './OwnPanel.tsx'
import { RowList } from './RowList.tsx'

/**
 * A stored row with two values that aren't columns of its table: delegatesQuery works them out,
 * and either is null when nothing is known.
 */
export interface MailDelegate extends Row<'postara_delegates'> {
  delegate_display_name: string | null
  delegate_email: string | null
}

/**
 * The rights that can be given or withheld. Reading isn't among them, because the list shows it
 * for each delegate. An entry is a key in the stored permissions and also the end of a text key,
 * so a new one needs its text and a starting value in DelegateDialog.
 */
const rights = ['organize', 'send'] as const

const delegatesQuery = (accountId: string) =>
  tableQuery({
    key: ['postara-delegates', accountId],
    tables: ['postara_delegates'],
    read: async (): Promise<MailDelegate[]> => {
      const rows =
        dataOf(
          await supabase
            .from('postara_delegates')
            .select()
            .eq('account_id', accountId)
            .order('created_at', { ascending: false }),
        ) ?? []
      // A user who has several rows is asked for once: users 7, 7 and 9 give the ids 7 and 9.
      const ids = [...new Set(rows.map(({ delegate_user_id }) => delegate_user_id))]
      // Without their names, the addresses by which they were invited say who they are.
      const { data: people } = await supabase
        .from('profiles')
        .select('user_id, display_name, email')
        .in('user_id', ids)
      // The error of the profile lookup is left aside on purpose: without people the rows still
      // come, with the invited address in place of a profile.
      return rows.map((row) => {
        const person = people?.find(({ user_id }) => user_id === row.delegate_user_id)
        // With || an empty name or address counts as missing too, so the next source is tried, and
        // null is left at the end for the ?? in the list.
        return {
          ...row,
          delegate_display_name: person?.display_name || null,
          delegate_email: person?.email || row.invited_email || null,
        }
      })
    },
  })

export default function DelegateSettings() {
  return <OwnPanel>{(accountId) => <Delegates accountId={accountId} />}</OwnPanel>
}

function Delegates({ accountId }: { accountId: string }) {
  const { t } = useMailLocale()
  const query = useQuery(delegatesQuery(accountId))
  const [isAdding, setAdding] = useState(false)
  // RowList has already asked for confirmation when it calls this.
  const remove = ({ id }: MailDelegate) =>
    write({ run: () => removeRow('postara_delegates', id), changes: ['postara_delegates'] })
  return (
    <div className="grid gap-3">
      <p className="text-muted-foreground">{t('delegates.intro')}</p>
      <RowList
        query={query}
        empty={t('delegates.empty')}
        addLabel={t('delegates.add')}
        nameOf={({ delegate_email }) => delegate_email ?? ''}
        onAdd={() => setAdding(true)}
        onRemove={remove}
      >
        {({ delegate_display_name, delegate_email, permissions }) => (
          <>
            <span className="block truncate">{delegate_display_name ?? delegate_email}</span>
            <span className="block truncate text-muted-foreground text-xs">
              {[
                t('delegates.right.read'),
                ...rights
                  .filter((right) => readBoolean(readObject(permissions)[right], false))
                  .map((right) => t(`delegates.right.${right}`)),
              ].join(', ')}
            </span>
          </>
        )}
      </RowList>
      {isAdding && <DelegateDialog accountId={accountId} onClose={() => setAdding(false)} />}
    </div>
  )
}

function DelegateDialog({ accountId, onClose }: { accountId: string; onClose: () => void }) {
  const { t } = useMailLocale()
  const [email, setEmail] = useState('')
  // An invitation left as it opens gives organize but not send. The whole object goes to the
  // database function, the rights that are off included.
  const [permissions, setPermissions] = useState({ organize: true, send: false })
  // The key of a returned object is the name of the Field the message belongs to. If the write
  // throws, neither the toast nor onClose is reached, so what was typed stays.
  const save = async () => {
    // Spaces and capitals are taken out before the check, so ' Ann@Home ' is sent as 'ann@home'.
    // The check itself asks for no more than an @.
    const address = email.trim().toLowerCase()
    if (!address.includes('@')) return { email: 'Enter a valid email address.' }
    await write({
      run: () =>
        callDatabase('postara_invite_delegate', {
          p_account_id: accountId,
          p_email: address,
          p_permissions: permissions,
        }),
      changes: ['postara_delegates'],
    })
    toast.success(t('delegates.added'))
    onClose()
  }
  return (
    <FormDialog
      title={t('delegates.add')}
      description={t('delegates.addDesc')}
      onSubmit={save}
      onClose={onClose}
      size="sm"
    >
      <Field label={t('imap.email')} name="email">
        <Input type="email" value={email} onValueChange={setEmail} autoFocus />
      </Field>
      {rights.map((right) => (
        <Checkbox
          key={right}
          label={t(`delegates.right.${right}`)}
          checked={permissions[right]}
          onCheckedChange={(on) => setPermissions({ ...permissions, [right]: on })}
        />
      ))}
    </FormDialog>
  )
}
