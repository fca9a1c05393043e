/*
 * Fills the place of a view with a notice: that it is for one's own mailbox if one is in view,
 * else an invitation to connect one.
 */
import { Mailbox } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/** In place of what needs a mailbox, or one of the visitor's own. */
export function NeedsMailbox() {
  const { t } = useMailLocale()
  const { open } = useFrame()
  const { accountId, setDemoMode } = useMailAccounts()
  if (accountId) return <EmptyState icon={Mailbox} title={t('settings.ownOnly')} />
  return (
    <EmptyState
      icon={Mailbox}
      title={t('demo.needsMailbox')}
      actionLabel={t('demo.connect')}
      onAction={() => {
        // Demo mode ends before the inbox opens, since accountId is null during it.
        setDemoMode(false)
        void open('inbox')
      }}
    />
  )
}
