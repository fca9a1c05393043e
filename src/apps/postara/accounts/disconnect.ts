/*
 * Asks first, then has the database let go of the mailbox, clears the mail kept here and reads the
 * account list again.
 */
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { refreshAccounts } from '../records/accounts.ts'
import { forgetMail } from '../records/labels.ts'
import type { MailAccount } from '../records/mail.ts'
import { t } from '../texts/useMailLocale.tsx'

/** Lets go of a mailbox and what is kept of it here, once somebody is sure. */
export async function disconnect({ id, address }: MailAccount): Promise<void> {
  const isSure = await confirm({
    title: t('account.disconnectTitle', { address }),
    description: t('account.disconnectDesc'),
    confirmLabel: t('account.disconnect'),
    destructive: true,
  })
  if (!isSure) return
  await write({
    run: () => callDatabase('postara_disconnect', { p_account_id: id }),
    changes: ['postara_accounts'],
  })
  // Follows the write on purpose: if that throws, the function ends before this step and the mail
  // kept here is untouched.
  forgetMail()
  await refreshAccounts()
}
