/*
 * Shows at most one strip, chosen by checks in a fixed order: no connection or letters waiting on
 * this device, then an error on the mailbox, then mail that is still being read in. The first
 * check draws on two stores outside React, the browser's online state and the device outbox, so a
 * change in either redraws the strip.
 */
import { CircleAlert, RefreshCw, WifiOff } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { flush, useOutbox } from './deviceOutbox.ts'

/**
 * It stands outside the component to stay the same function between renders; a new one each time
 * would make useSyncExternalStore unsubscribe and subscribe again.
 */
const subscribe = (listener: () => void) => {
  window.addEventListener('online', listener)
  window.addEventListener('offline', listener)
  return () => {
    window.removeEventListener('online', listener)
    window.removeEventListener('offline', listener)
  }
}

/** Says when mail can't come or go, and what waits for that. */
export function ConnectionBanner() {
  const { t } = useMailLocale()
  const { account, connectAccount, isOwn } = useMailAccounts()
  const isOnline = useSyncExternalStore(subscribe, () => navigator.onLine)
  const { pendingCount } = useOutbox()
  // This hides an account error for as long as it holds. Letters that failed are not in
  // pendingCount, so they don't keep the strip up. Online with 2 waiting gives the spinner, the
  // plural text and a button; flush joins a run that is already under way.
  if (!isOnline || pendingCount > 0) {
    return (
      <p
        role="status"
        className="flex shrink-0 items-center gap-2 bg-warning-tint px-4 py-1.5 text-warning"
      >
        {isOnline ? (
          <RefreshCw aria-hidden className="size-4 animate-spin" />
        ) : (
          <WifiOff aria-hidden className="size-4" />
        )}
        {t(
          isOnline
            ? pendingCount === 1
              ? 'offline.syncingOne'
              : 'offline.syncingMany'
            : 'offline.youreOffline',
          { n: pendingCount },
        )}
        {!isOnline && pendingCount > 0 && (
          <span className="rounded-full bg-background px-2 text-xs">
            {t('offline.queued', { n: pendingCount })}
          </span>
        )}
        {isOnline && (
          <Button variant="ghost" size="sm" onClick={() => flush()}>
            {t('offline.tryNow')}
          </Button>
        )}
      </p>
    )
  }
  if (account?.error) {
    return (
      <p
        role="alert"
        className="flex shrink-0 items-center gap-2 bg-destructive-tint px-4 py-1.5 text-destructive"
      >
        <CircleAlert aria-hidden className="size-4 shrink-0" />
        {account.error}
        {isOwn && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() => connectAccount(account.provider as 'imap')}
          >
            {t('accounts.connectAgain')}
          </Button>
        )}
      </p>
    )
  }
  // With 200 of 1,000 mails here the progress shows; at equal counts it goes away.
  if (account && account.mails_here < account.mails_there) {
    return (
      <p role="status" className="shrink-0 bg-muted px-4 py-1 text-muted-foreground text-xs">
        {t('accounts.reading', {
          here: account.mails_here.toLocaleString(),
          there: account.mails_there.toLocaleString(),
        })}
      </p>
    )
  }
  return null
}
