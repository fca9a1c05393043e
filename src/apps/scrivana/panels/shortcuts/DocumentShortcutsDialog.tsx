import { Fragment } from 'react'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { isMacPlatform } from '#core/ui/platform.ts'
import type { OverlayProps } from '../../frame/panels.ts'

const main = isMacPlatform() ? 'Cmd' : 'Ctrl'
const shortcutGroups = [
  {
    title: 'Document',
    shortcuts: [
      { action: 'Save', keys: `${main} + S` },
      { action: 'Find', keys: `${main} + F` },
      { action: 'Print', keys: `${main} + P` },
      { action: 'Undo', keys: `${main} + Z` },
      { action: 'Redo', keys: `${main} + Shift + Z` },
    ],
  },
  {
    title: 'Text',
    shortcuts: [
      { action: 'Bold', keys: `${main} + B` },
      { action: 'Italic', keys: `${main} + I` },
      { action: 'Underline', keys: `${main} + U` },
      { action: 'Highlight', keys: `${main} + Shift + H` },
      { action: 'Link', keys: `${main} + K` },
    ],
  },
  {
    title: 'Blocks',
    shortcuts: [
      { action: 'Heading 1, 2 or 3', keys: `${main} + Alt + 1–3` },
      { action: 'Numbered list', keys: `${main} + Shift + 7` },
      { action: 'Bulleted list', keys: `${main} + Shift + 8` },
      { action: 'Insert a block', keys: '/' },
    ],
  },
]

export default function DocumentShortcutsDialog({ open, onClose }: OverlayProps) {
  return (
    <Dialog open={open} onOpenChange={onClose} title="Keyboard Shortcuts" size="sm">
      <DialogBody className="max-h-[60vh]">
        {shortcutGroups.map(({ title, shortcuts }) => (
          <section key={title} className="not-first:mt-4">
            <h3 className="mb-1 font-medium text-muted-foreground text-xs uppercase tracking-wide">
              {title}
            </h3>
            {shortcuts.map(({ action, keys }) => (
              <div key={action} className="flex h-8 items-center justify-between">
                <span>{action}</span>
                <span className="flex items-center gap-1 text-muted-foreground text-xs">
                  {keys.split(' + ').map((key, i) => (
                    <Fragment key={key}>
                      {i > 0 && '+'}
                      <kbd className="rounded border bg-muted px-1.5 py-0.5 font-sans">
                        {key.trim()}
                      </kbd>
                    </Fragment>
                  ))}
                </span>
              </div>
            ))}
          </section>
        ))}
      </DialogBody>
    </Dialog>
  )
}
