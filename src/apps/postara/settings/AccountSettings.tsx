/*
 * Lets the owner of a mailbox change its display name, connect it again or disconnect it. OwnPanel
 * supplies the account id, and the account's details come from useMailAccounts. The name is edited
 * in local state and reaches the table on save; the other two buttons hand over to connectAccount
 * and disconnect.
 */
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { disconnect } from '../accounts/disconnect.ts'
import { wholeTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { OwnPanel } from './OwnPanel.tsx'

/**
 * Partial makes a lookup possibly undefined, so a provider without an entry is shown by its raw
 * value in a neutral tone.
 */
const names: Partial<Record<string, string>> = {
  google: 'Gmail',
  microsoft: 'Outlook',
  imap: 'IMAP',
}

/** How a mailbox was connected. */
export const ProviderBadge = ({ provider }: { provider: string }) => (
  <Badge tone={names[provider] ? 'primary' : 'neutral'}>{names[provider] ?? provider}</Badge>
)

export default function AccountSettings() {
  // The key remounts the form when the mailbox changes. Without it the name typed for one mailbox
  // would stay in state and could be saved under the id of the next.
  return <OwnPanel>{(id) => <OwnAccount key={id} id={id} />}</OwnPanel>
}

function OwnAccount({ id }: { id: string }) {
  const { t, locale } = useMailLocale()
  const { account, connectAccount } = useMailAccounts()
  const [name, setName] = useState(account?.display_name ?? '')
  // Stands below the hooks, as React needs them to run on each render, with or without an account.
  if (!account) return null
  const save = () =>
    write({
      // An emptied name is stored as null rather than as an empty string. Asking for the single
      // updated row makes an update that matched no row come back as an error instead of passing
      // unnoticed.
      run: async () =>
        dataOf(
          await supabase
            .from('postara_accounts')
            .update({ display_name: name.trim() || null })
            .eq('id', id)
            .select('id')
            .single(),
        ),
      changes: ['postara_accounts'],
      success: t('settings.saved'),
    }).then(() => {})
  // A stored error takes the place of the line with the last look and the mail count. Save is
  // disabled while the text equals the stored name, with null treated as empty.
  return (
    <div className="grid max-w-lg gap-5">
      <p className="flex items-center gap-2">
        <span className="font-medium">{account.address}</span>
        <ProviderBadge provider={account.provider} />
      </p>
      <p className="text-muted-foreground">
        {account.error ??
          t('account.looked', {
            time: wholeTime(account.looked_at, locale) || '—',
            count: account.mails_here.toLocaleString(locale),
          })}
      </p>
      <Form onSubmit={save}>
        <Field label={t('imap.displayName')} help={t('account.nameHelp')}>
          <Input value={name} onValueChange={setName} />
        </Field>
        <Button
          type="submit"
          variant="outline"
          className="self-start"
          disabled={name === (account.display_name ?? '')}
        >
          {t('common.save')}
        </Button>
      </Form>
      <div className="flex gap-2">
        <Button variant="outline" onClick={() => connectAccount(account.provider as 'imap')}>
          {t('accounts.connectAgain')}
        </Button>
        <Button variant="destructive" onClick={() => disconnect(account)}>
          {t('account.disconnect')}
        </Button>
      </div>
    </div>
  )
}
