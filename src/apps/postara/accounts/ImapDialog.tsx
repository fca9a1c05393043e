/*
 * Asks for address and password, guesses the servers from the address, and connects the mailbox.
 * One form object holds all fields, and from it buildImapConfig makes the config that submit
 * sends. If the servers do not open, their fields are unfolded and the result of each check is
 * shown, so that the settings can be corrected and sent again. After success the caller is told
 * first and the dialog closed last.
 */
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { ImapCheckRow } from './ImapCheckRow.tsx'
import {
  buildImapConfig,
  connectImapAccount,
  guessServers,
  type ImapCheck,
  type ImapForm,
} from './imapConfig.ts'

interface ImapDialogProps {
  /** Of a mailbox that is connected anew. */
  email?: string
  onClose: () => void
  /**
   * Awaited before onClose, so the dialog stays until the caller has finished.
   */
  onConnected: () => unknown
}

/**
 * Ports are text because they are edited in inputs. 993 and 465 are the usual ports for IMAP and
 * SMTP with TLS from the start, in line with the two secure flags.
 */
const blank: ImapForm = {
  email: '',
  displayName: '',
  imapHost: '',
  imapPort: '993',
  imapSecure: true,
  imapUsername: '',
  smtpHost: '',
  smtpPort: '465',
  smtpSecure: true,
  smtpUsername: '',
  password: '',
  separateSmtpPassword: false,
  smtpPassword: '',
}

/** Connects a mailbox by its address and password. The servers are filled in; most people never look at them. */
export function ImapDialog({ email = '', onClose, onConnected }: ImapDialogProps) {
  const { t } = useMailLocale()
  const { profile } = useAuth()
  // The order of the spreads counts: guessed servers come last and replace the blank ones. If
  // nothing is guessed, the blank hosts and the usual ports remain.
  const [form, setForm] = useState<ImapForm>({
    ...blank,
    email,
    // One that is connected anew keeps its name.
    displayName: email ? '' : (profile?.display_name ?? ''),
    ...guessServers(email),
  })
  // Does more than unfold the server fields: while it is on, a change of the address no longer
  // replaces the servers, so what was typed by hand is kept.
  const [hasOwnServers, setOwnServers] = useState(false)
  // Undefined until the first attempt, and then the result of the latest one.
  const [checks, setChecks] = useState<{ imap: ImapCheck; smtp: ImapCheck }>()
  // Made anew at each render, so submit sees the fields as they are now. It is empty while
  // something needed is missing.
  const config = buildImapConfig(form)
  // Spreads the form of this render, so a second call in the same handler would undo the first.
  // That is why the address and its servers are changed in one call; an address without a guess
  // empties both hosts, so those of the earlier address do not linger.
  const edit = (change: Partial<ImapForm>) => setForm({ ...form, ...change })
  // Gives an input its value and handler by field name. It writes strings, so the boolean fields
  // have switches with handlers of their own.
  const text = (name: keyof ImapForm & string) => ({
    value: String(form[name]),
    onValueChange: (value: string) => edit({ [name]: value }),
  })

  // Failures are thrown, which leaves it to FormDialog to deal with them and keeps onConnected and
  // onClose from running.
  const submit = async () => {
    if (!config) throw new Error(t('imap.incomplete'))
    const { ok, error, checks: found } = await connectImapAccount('save', config)
    // Set before ok is looked at, so that the rows show which of the two servers failed.
    setChecks(found)
    if (!ok) {
      // Unfolds the servers, as a wrong guess can be put right there.
      setOwnServers(true)
      throw new Error(error ?? t('imap.failed'))
    }
    toast.success(t('connect.connected', { email: config.email }))
    await onConnected()
    onClose()
  }

  return (
    <FormDialog
      title={t('imap.title')}
      description={t('imap.description')}
      submitLabel={t('imap.submit')}
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label={t('imap.email')}>
        <Input
          type="email"
          autoComplete="email"
          autoFocus={!email}
          value={form.email}
          onValueChange={(value) =>
            edit({
              email: value,
              ...(!hasOwnServers && (guessServers(value) ?? { imapHost: '', smtpHost: '' })),
            })
          }
        />
      </Field>
      <Field label={t('imap.password')} help={t('imap.passwordHelp')}>
        <Input type="password" autoComplete="off" {...text('password')} />
      </Field>
      <Field label={t('imap.displayName')} optional>
        <Input autoComplete="name" {...text('displayName')} />
      </Field>
      <Switch
        label={t('imap.ownServers')}
        description={
          form.imapHost
            ? t('imap.serversGuessed', { imap: form.imapHost, smtp: form.smtpHost })
            : undefined
        }
        checked={hasOwnServers}
        onCheckedChange={setOwnServers}
      />
      {hasOwnServers &&
        (['imap', 'smtp'] as const).map((kind) => (
          <fieldset key={kind} className="grid gap-3 rounded-md border p-3">
            <legend className="px-1 font-medium">{t(`imap.${kind}`)}</legend>
            <div className="grid grid-cols-[1fr_6rem] gap-3">
              <Field label={t('imap.host')}>
                <Input {...text(`${kind}Host`)} />
              </Field>
              <Field label={t('imap.port')}>
                <Input inputMode="numeric" {...text(`${kind}Port`)} />
              </Field>
            </div>
            <Field label={t('imap.username')} optional>
              <Input placeholder={form.email} {...text(`${kind}Username`)} />
            </Field>
            <Switch
              label={t('imap.secure')}
              checked={form[`${kind}Secure`]}
              onCheckedChange={(secure) => edit({ [`${kind}Secure`]: secure })}
            />
            {kind === 'smtp' && (
              <Switch
                label={t('imap.separatePassword')}
                checked={form.separateSmtpPassword}
                onCheckedChange={(separateSmtpPassword) => edit({ separateSmtpPassword })}
              />
            )}
            {kind === 'smtp' && form.separateSmtpPassword && (
              <Field label={t('imap.smtpPassword')}>
                <Input type="password" autoComplete="off" {...text('smtpPassword')} />
              </Field>
            )}
          </fieldset>
        ))}
      {checks && (
        <div aria-live="polite" className="grid gap-2">
          <ImapCheckRow label={t('imap.checkImap')} result={checks.imap} />
          <ImapCheckRow label={t('imap.checkSmtp')} result={checks.smtp} />
        </div>
      )}
    </FormDialog>
  )
}
