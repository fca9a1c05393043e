/*
 * Lists the senders and domains a mailbox blocks, and lets the user add or remove them. OwnPanel
 * supplies the account id, which both scopes the list and is written into each new entry.
 * BlockDialog checks the typed pattern, brings it into one plain form and stores it through the
 * blocklist records, from which the list is drawn.
 */
import { AtSign, Globe } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { ageOf } from '../parts/times.ts'
import { blocklist } from '../records/blocklist.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { OwnPanel } from './OwnPanel.tsx'
import { RowList } from './RowList.tsx'
import { validateBlockPattern } from './validation.ts'

export default function BlocklistSettings() {
  return <OwnPanel>{(accountId) => <Blocklist accountId={accountId} />}</OwnPanel>
}

function Blocklist({ accountId }: { accountId: string }) {
  const { t, locale } = useMailLocale()
  const { query } = blocklist.useList(accountId)
  const [isAdding, setAdding] = useState(false)
  return (
    <>
      <RowList
        query={query}
        empty={t('blocklist.empty')}
        addLabel={t('blocklist.add')}
        nameOf={({ pattern }) => pattern}
        onAdd={() => setAdding(true)}
        onRemove={({ id }) => blocklist.remove(id)}
      >
        {({ pattern, pattern_type, created_at }) => {
          // Two kinds are told apart here, and whatever is not 'domain' is shown as a sender, in
          // the icon as well as in the badge.
          const Sign = pattern_type === 'domain' ? Globe : AtSign
          return (
            <span className="flex items-center gap-2">
              <Sign aria-hidden className="size-4 text-muted-foreground" />
              <code className="truncate">{pattern}</code>
              <Badge>
                {t(pattern_type === 'domain' ? 'blocklist.badgeDomain' : 'blocklist.badgeSender')}
              </Badge>
              <span className="ms-auto text-muted-foreground text-xs">
                {t('blocklist.blockedAgo', { ago: ageOf(created_at, locale) })}
              </span>
            </span>
          )
        }}
      </RowList>
      {isAdding && <BlockDialog accountId={accountId} onClose={() => setAdding(false)} />}
    </>
  )
}

function BlockDialog({ accountId, onClose }: { accountId: string; onClose: () => void }) {
  const { t } = useMailLocale()
  // Decides how the pattern is checked, what is stored as pattern_type and which wording the
  // dialog uses. Changing it keeps the text already typed.
  const [type, setType] = useState<'email' | 'domain'>('email')
  const [pattern, setPattern] = useState('')
  const save = async () => {
    // Just the first complaint is shown. It is returned under the name of the pattern field, and
    // nothing is stored.
    const [wrong] = validateBlockPattern(pattern, type)
    if (wrong) return { pattern: wrong }
    const plain = pattern.trim().toLowerCase().replace(/^@/, '')
    await blocklist.add({
      account_id: accountId,
      pattern: plain,
      pattern_type: type,
      reason: 'manual',
    })
    // Comes after the awaited add, so a rejected write neither reports success nor closes the
    // dialog.
    toast.success(
      t(type === 'domain' ? 'blocklist.toastBlockedDomain' : 'blocklist.toastBlockedSender'),
    )
    onClose()
  }
  return (
    <FormDialog
      title={t('blocklist.add')}
      description={t('blocklist.desc')}
      onSubmit={save}
      onClose={onClose}
      size="sm"
    >
      <SegmentedControl
        label={t('blocklist.type')}
        value={type}
        onValueChange={setType}
        options={[
          { value: 'email', label: t('blocklist.badgeSender') },
          { value: 'domain', label: t('blocklist.badgeDomain') },
        ]}
      />
      <Field label={t(type === 'domain' ? 'blocklist.badgeDomain' : 'imap.email')} name="pattern">
        <Input value={pattern} onValueChange={setPattern} autoFocus />
      </Field>
    </FormDialog>
  )
}
