/*
 * Shows a popover with a search field above the account's labels, each with a checkbox for the
 * given threads. What is typed narrows the list and, when no label has that name, offers to create
 * it. Creating runs through the same toggle as ticking, so a new label lands on the threads at
 * once. An account without labels is offered ready-made names instead.
 */
import { Tag } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { labels, labelThreads } from '../records/labels.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { collections } from './collections.ts'

/**
 * The menu keeps no ticks of its own: a checkbox shows whether applied holds the label's id, so
 * the caller decides what appears ticked.
 */
interface LabelMenuProps {
  threadIds: readonly string[]
  /** Those that all of them have. */
  applied: readonly string[]
}

/** Puts labels on threads and takes them off; a new name makes a new label. */
export function LabelMenu({ threadIds, applied }: LabelMenuProps) {
  const { t } = useMailLocale()
  const { accountId } = useMailAccounts()
  const { rows } = labels.useList(accountId)
  const [sought, setSought] = useState('')
  // Case and outer spaces do not count. An empty field matches every name, so the whole list shows
  // at first.
  const found = rows.filter(({ name }) => name.toLowerCase().includes(sought.trim().toLowerCase()))
  // Only a full match counts as existing: with a label Office, typing " office " offers nothing
  // new, while "Off" lists Office and also offers to create Off.
  const isNew =
    sought.trim() && !rows.some(({ name }) => name.toLowerCase() === sought.trim().toLowerCase())
  const toggle = async (id: string, apply: boolean) => {
    if (!accountId) return
    // A change to a single thread passes without a message; from two on a toast gives the count.
    // The second handler takes up a rejection, so that create and the checkbox can call this
    // without catching anything.
    await labelThreads(accountId, id, threadIds, apply ? 'apply' : 'remove').then(
      () => {
        if (threadIds.length > 1)
          toast.success(t(apply ? 'labels.applied' : 'labels.removed', { count: threadIds.length }))
      },
      () => {},
    )
  }
  const create = async (name: string) => {
    if (!accountId) return
    // A failed add becomes undefined and ends here, before the field is emptied, so the typed name
    // stays for another try.
    const label = await labels.add({ account_id: accountId, name }).catch(() => undefined)
    if (!label) return
    setSought('')
    // Has to wait for the new row, since labelling needs the id that it brings.
    await toggle(label.id, true)
  }
  return (
    <Popover
      trigger={<IconButton variant="ghost" icon={Tag} label={t('labels.menu')} />}
      title={t('labels.menu')}
      className="w-64"
    >
      <Input
        value={sought}
        onValueChange={setSought}
        placeholder={t('labels.find')}
        aria-label={t('labels.find')}
      />
      <div className="mt-2 grid max-h-60 gap-1 overflow-y-auto">
        {found.map(({ id, name }) => (
          <Checkbox
            key={id}
            label={name}
            checked={applied.includes(id)}
            onCheckedChange={(on) => toggle(id, on)}
          />
        ))}
        {rows.length === 0 &&
          !isNew &&
          collections.map(({ id, name }) => (
            <Button
              key={id}
              variant="ghost"
              size="sm"
              className="justify-start"
              onClick={() => create(t(name))}
            >
              {t('labels.create', { name: t(name) })}
            </Button>
          ))}
        {rows.length > 0 && found.length === 0 && !isNew && (
          <p className="text-muted-foreground">{t('labels.empty')}</p>
        )}
        {isNew && (
          <Button
            variant="ghost"
            size="sm"
            className="justify-start"
            onClick={() => create(sought.trim())}
          >
            {t('labels.create', { name: sought.trim() })}
          </Button>
        )}
      </div>
    </Popover>
  )
}
