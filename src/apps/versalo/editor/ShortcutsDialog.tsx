/*
 * Lists the keyboard shortcuts in a dialog, in the groups that useEditorKeys exports. The dialog
 * is open for as long as it is mounted: closing it merely calls onClose, and the caller has to
 * stop rendering it.
 */
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { shortcutGroups } from './useEditorKeys.ts'

/**
 * Titles, actions and key names also serve as React keys, so titles must differ among the groups,
 * actions within a group, and key names within one shortcut.
 */
export function ShortcutsDialog({ onClose }: { onClose: () => void }) {
  return (
    <Dialog
      open
      onOpenChange={(isOpen) => !isOpen && onClose()}
      title="Keyboard Shortcuts"
      size="lg"
    >
      <DialogBody className="grid gap-6 sm:grid-cols-2">
        {shortcutGroups.map(({ title, shortcuts }) => (
          <section key={title}>
            <h3 className="mb-1.5 font-medium">{title}</h3>
            <dl className="flex flex-col gap-1">
              {shortcuts.map(({ action, keys }) => (
                <div key={action} className="flex items-center justify-between gap-3">
                  <dt className="text-muted-foreground">{action}</dt>
                  <dd className="whitespace-nowrap text-xs">
                    {keys.map((key, i) => (
                      <span key={key}>
                        {i > 0 && ' + '}
                        <kbd className="rounded-sm border bg-muted px-1.5 py-0.5 font-sans">
                          {key}
                        </kbd>
                      </span>
                    ))}
                  </dd>
                </div>
              ))}
            </dl>
          </section>
        ))}
      </DialogBody>
    </Dialog>
  )
}
