/*
 * Greets somebody who has no mailbox and offers the ways to connect one. The cards come from a
 * fixed list, and a click passes the provider's id to connectAccount; while a connection is under
 * way all of them are disabled. Mailboxes that were closed are listed above the cards, each with a
 * button to disconnect it. The link at the end turns the demo on or off. Accounts and both states
 * come from useMailAccounts, so nothing is held here.
 */
import { Lock, type LucideIcon, Mail, Server, Sparkles, Zap } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { type MailProvider, useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { disconnect } from './disconnect.ts'

interface ProviderCardProps {
  icon: LucideIcon
  /**
   * A CSS colour, set as the background behind a white icon, so it has to be dark enough to show
   * it.
   */
  color: string
  name: string
  description: string
  status: 'available' | 'coming_soon'
  /**
   * Goes before status when it is given, also when it is false.
   */
  disabled?: boolean
  onConnect: () => unknown
}

/** One way to connect a mailbox. */
function ProviderCard({
  icon: Icon,
  color,
  name,
  description,
  status,
  disabled,
  onConnect,
}: ProviderCardProps) {
  const { t } = useMailLocale()
  // With ?? a given false counts: status 'coming_soon' together with disabled false leaves the
  // button on. Status decides when disabled is left out.
  const isOff = disabled ?? status === 'coming_soon'
  return (
    <Card className="flex flex-col gap-3 p-4">
      <span
        className="grid size-9 place-items-center rounded-lg text-white"
        style={{ background: color }}
      >
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="flex-1">
        <h2 className="font-medium">{name}</h2>
        <p className="text-muted-foreground">{description}</p>
      </div>
      <Button variant="outline" disabled={isOff} onClick={onConnect}>
        {t('connect.connect', { name })}
      </Button>
    </Card>
  )
}

/**
 * The id does two things: it goes to connectAccount, and for Google and Microsoft it is part of
 * the text key, such as connect.google.idle. The other fields are spread onto the card, so their
 * names have to match its props.
 */
const providers: readonly { id: MailProvider; name: string; icon: LucideIcon; color: string }[] = [
  { id: 'imap', name: 'IMAP / SMTP', icon: Server, color: '#475569' },
  { id: 'google', name: 'Google', icon: Mail, color: '#b91c1c' },
  { id: 'microsoft', name: 'Microsoft', icon: Mail, color: '#0369a1' },
]

/**
 * The first word is part of two text keys: 'private' leads to connect.feature.privateTitle and
 * connect.feature.privateDesc. A new entry needs both texts.
 */
const features = [
  ['private', Lock],
  ['ai', Sparkles],
  ['realtime', Zap],
] as const

/** The door, while somebody has no mailbox here. */
export function ConnectMailScreen() {
  const { t } = useMailLocale()
  const { connectAccount, isConnecting, demoMode, setDemoMode, accounts } = useMailAccounts()
  // These are the ones that AccountSwitcher leaves out of its menu, so here they can still be seen
  // and disconnected.
  const closed = accounts.filter(({ closed_at }) => closed_at)
  // The IMAP card keeps one description, while the other two change theirs between idle and busy
  // with isConnecting.
  return (
    <div className="mx-auto grid w-full max-w-3xl content-center gap-6 overflow-y-auto px-6 py-10">
      <header className="grid justify-items-center gap-2 text-center">
        <Mail aria-hidden className="size-8 text-primary" />
        <h1 className="font-semibold text-xl">{t('connect.heroTitle')}</h1>
        <p className="max-w-prose text-muted-foreground">{t('connect.heroDesc')}</p>
      </header>
      {closed.map((account) => (
        <div
          key={account.id}
          role="status"
          className="flex flex-wrap items-center justify-between gap-2 rounded-md bg-warning-tint px-3 py-2 text-warning"
        >
          <p className="min-w-48 flex-1">{t('connect.closed', { address: account.address })}</p>
          <Button variant="ghost" size="sm" onClick={() => disconnect(account)}>
            {t('account.disconnect')}
          </Button>
        </div>
      ))}
      <div className="grid gap-3 sm:grid-cols-3">
        {providers.map(({ id, ...card }) => (
          <ProviderCard
            key={id}
            {...card}
            status="available"
            description={
              id === 'imap'
                ? t('connect.imap.desc')
                : t(`connect.${id}.${isConnecting ? 'busy' : 'idle'}`)
            }
            disabled={isConnecting}
            onConnect={() => connectAccount(id)}
          />
        ))}
      </div>
      <ul className="grid gap-4 sm:grid-cols-3">
        {features.map(([id, Icon]) => (
          <li key={id} className="flex gap-2">
            <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
            <span>
              <span className="block font-medium">{t(`connect.feature.${id}Title`)}</span>
              <span className="text-muted-foreground">{t(`connect.feature.${id}Desc`)}</span>
            </span>
          </li>
        ))}
      </ul>
      <Button variant="ghost" size="sm" className="mx-auto" onClick={() => setDemoMode(!demoMode)}>
        {t(demoMode ? 'connect.demo.hide' : 'connect.demo.explore')}
      </Button>
    </div>
  )
}
