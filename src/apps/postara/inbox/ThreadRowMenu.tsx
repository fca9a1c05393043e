/*
 * Builds the items of a thread's menu, from replying to blocking its sender. Most of them pass the
 * thread to the shared commands, while labels go straight to labelThreads. Where something can be
 * undone, the text and the action follow the thread's present flags, so the menu is only as right
 * as the thread it is given.
 */
import {
  Archive,
  ArchiveRestore,
  Ban,
  BellOff,
  Clock,
  Forward,
  Mail,
  MailOpen,
  OctagonAlert,
  Pin,
  Reply,
  Star,
  Tag,
  Trash2,
  Undo2,
} from 'lucide-react'
import { MenuCheckItem, MenuItem, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { labels, labelThreads } from '../records/labels.ts'
import type { MailThread } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { snoozePresets } from './snoozeTimes.ts'
import type { ThreadCommands } from './useThreadCommands.ts'

/** What can be done to a thread without opening it. */
export function ThreadRowMenu({
  thread,
  commands,
}: {
  thread: MailThread
  commands: ThreadCommands
}) {
  const { t } = useMailLocale()
  // `act` runs a named action such as 'untrash', while `note` sets fields such as `is_pinned`.
  // Both are taken off the object here, so they must work without `this`.
  const { act, note } = commands
  // For the commands that work on several threads at once; reply and forward take the single
  // thread.
  const all = [thread]
  const { isOwn, account, accountId } = useMailAccounts()
  // The submenu of labels appears only with an account and at least one label, so an empty list
  // leaves no empty submenu behind.
  const { rows } = labels.useList(accountId)
  // The first participant who isn't the account itself. If there is none, or `isOwn` is false, the
  // item for blocking is left out.
  const sender = thread.participant_emails.find((email) => email !== account?.address)
  // A thread that is both archived and trashed offers archive and untrash, not unarchive, because
  // the trash counts first. Pin and mute send the opposite of the present flag, whereas star gets
  // only the thread, so its direction is decided in the command. Snooze times are worked out from
  // the moment of each render. A label is ticked by its name, as `thread.labels` holds names, but
  // changed by its id.
  return (
    <>
      <MenuItem icon={Reply} shortcut="R" onClick={() => commands.reply(thread)}>
        {t('threadMenu.reply')}
      </MenuItem>
      <MenuItem icon={Forward} shortcut="F" onClick={() => commands.forward(thread)}>
        {t('threadMenu.forward')}
      </MenuItem>
      <MenuSeparator />
      <MenuItem icon={Star} shortcut="S" onClick={() => commands.star(all)}>
        {t(thread.is_starred ? 'threadMenu.unstar' : 'threadMenu.star')}
      </MenuItem>
      {thread.is_archived && !thread.is_trashed ? (
        <MenuItem icon={ArchiveRestore} onClick={() => act(all, 'unarchive')}>
          {t('threadMenu.unarchive')}
        </MenuItem>
      ) : (
        <MenuItem icon={Archive} shortcut="E" onClick={() => commands.archive(all)}>
          {t('threadMenu.archive')}
        </MenuItem>
      )}
      {thread.is_trashed ? (
        <MenuItem icon={Undo2} onClick={() => act(all, 'untrash')}>
          {t('threadMenu.untrash')}
        </MenuItem>
      ) : (
        <MenuItem icon={Trash2} shortcut="#" destructive onClick={() => commands.trash(all)}>
          {t('threadMenu.trash')}
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem
        icon={thread.is_read ? Mail : MailOpen}
        onClick={() => act(all, thread.is_read ? 'mark_unread' : 'mark_read')}
      >
        {t(thread.is_read ? 'threadMenu.markUnread' : 'threadMenu.markRead')}
      </MenuItem>
      <Submenu icon={Clock} label={t('snoozeMenu.trigger')}>
        {snoozePresets(new Date()).map(({ id, time }) => (
          <MenuItem key={id} onClick={() => commands.snooze(all, time)}>
            {t(`snoozeMenu.${id}`)}
          </MenuItem>
        ))}
      </Submenu>
      {accountId && rows.length > 0 && (
        <Submenu icon={Tag} label={t('labels.menu')}>
          {rows.map(({ id, name }) => (
            <MenuCheckItem
              key={id}
              checked={thread.labels.includes(name)}
              onCheckedChange={(on) =>
                void labelThreads(accountId, id, [thread.id], on ? 'apply' : 'remove').catch(
                  () => {},
                )
              }
            >
              {name}
            </MenuCheckItem>
          ))}
        </Submenu>
      )}
      <MenuItem icon={Pin} onClick={() => note(all, { is_pinned: !thread.is_pinned })}>
        {t(thread.is_pinned ? 'threadMenu.unpin' : 'threadMenu.pin')}
      </MenuItem>
      <MenuItem icon={BellOff} onClick={() => note(all, { is_muted: !thread.is_muted })}>
        {t(thread.is_muted ? 'threadMenu.unmute' : 'threadMenu.mute')}
      </MenuItem>
      <MenuItem
        icon={OctagonAlert}
        onClick={() => (thread.is_junk ? act(all, 'not_junk') : commands.junk(all))}
      >
        {t(thread.is_junk ? 'threadMenu.notJunk' : 'threadMenu.junk')}
      </MenuItem>
      {sender && isOwn && (
        <MenuItem icon={Ban} onClick={() => commands.block(sender)}>
          {t('threadMenu.block', { address: sender })}
        </MenuItem>
      )}
    </>
  )
}
