/*
 * Shows the keyboard shortcuts in four titled groups, with a closing line about the "?" key. The
 * table below holds only text ids and key labels and binds no key, so a shortcut that changes
 * where it is handled must change here, too.
 */
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/**
 * An id is the React key within its group and also names its text, so `trash` may stand in two
 * groups but takes the text `kbd.trash` in both.
 */
const groups = [
  [
    'move',
    [
      ['next', 'J'],
      ['previous', 'K'],
      ['search', '/'],
      ['close', 'Esc'],
    ],
  ],
  [
    'act',
    [
      ['archive', 'E'],
      ['trash', '#'],
      ['star', 'S'],
      ['tick', 'X'],
      ['markRead', '⇧I'],
      ['markUnread', '⇧U'],
      ['undo', 'Z'],
    ],
  ],
  [
    'write',
    [
      ['compose', 'C'],
      ['reply', 'R'],
      ['replyAll', 'A'],
      ['forward', 'F'],
      ['send', '⌘↵'],
    ],
  ],
  [
    'go',
    [
      ['inbox', 'G I'],
      ['starred', 'G S'],
      ['snoozed', 'G Z'],
      ['sent', 'G T'],
      ['drafts', 'G D'],
      ['archived', 'G A'],
      ['all', 'G M'],
      ['trash', 'G X'],
    ],
  ],
] as const

/** What the keys do, as "?" shows it. */
export function ShortcutsHelpDialog(props: {
  open: boolean
  onOpenChange: (open: boolean) => void
}) {
  const { t, dir } = useMailLocale()
  // Translated whole with a marker and then split there, so each language can put the key where
  // its sentence needs it.
  const [before, after] = t('kbd.footer', { key: '__KBD__' }).split('__KBD__')
  return (
    <Dialog {...props} title={t('kbd.title')} size="xl">
      <DialogBody>
        <div dir={dir} className="grid gap-6 sm:grid-cols-2 lg:grid-cols-4">
          {groups.map(([group, keys]) => (
            <section key={group}>
              <h3 className="mb-2 border-b pb-1 font-medium">{t(`kbd.group.${group}`)}</h3>
              {keys.map(([id, key]) => (
                <p key={id} className="flex items-center justify-between py-0.5">
                  {t(`kbd.${id}`)}
                  <Kbd keys={key} />
                </p>
              ))}
            </section>
          ))}
        </div>
        <p className="mt-4 text-muted-foreground">
          {before}
          <Kbd keys="?" />
          {after}
        </p>
      </DialogBody>
    </Dialog>
  )
}
