/*
 * Shows the keyboard shortcuts in a dialog, grouped under headings. All of its content comes from
 * one constant table, which is exported as well. The rows are plain strings with no handler
 * attached, so editing one changes what is read and not what a key does.
 */
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { isMacPlatform } from '#core/ui/platform.ts'

/**
 * Worked out once when the module loads, and needed before the table below, which calls keys while
 * it is being built.
 */
const mod = isMacPlatform() ? '⌘' : 'Ctrl'
/**
 * keys('Shift', 'Z') gives “⌘ + Shift + Z” on a Mac and “Ctrl + Shift + Z” elsewhere.
 */
const keys = (...parts: string[]) => [mod, ...parts].join(' + ')

/**
 * Titles serve as React keys of the sections, and the first string of a row as its key within the
 * group. Titles must therefore differ from each other, and key texts within one group. “Escape”
 * may stand in two groups because each has a list of its own.
 */
export const shortcutGroups: readonly (readonly [
  title: string,
  rows: readonly (readonly [keys: string, description: string])[],
])[] = [
  [
    'General',
    [
      [keys('Z'), 'Undo'],
      [keys('Shift', 'Z'), 'Redo'],
      [keys('A'), 'Select all elements'],
      ['Delete / Backspace', 'Delete selected'],
      [keys('D'), 'Duplicate selected'],
      ['Escape', 'Clear selection'],
    ],
  ],
  [
    'Clipboard',
    [
      [keys('C'), 'Copy selected'],
      [keys('X'), 'Cut selected'],
      [keys('V'), 'Paste'],
    ],
  ],
  [
    'Layer Order',
    [
      [keys(']'), 'Move forward'],
      [keys('['), 'Move backward'],
      [keys('Shift', ']'), 'Bring to front'],
      [keys('Shift', '['), 'Send to back'],
    ],
  ],
  [
    'Grouping',
    [
      [keys('G'), 'Group selected'],
      [keys('Shift', 'G'), 'Ungroup'],
    ],
  ],
  [
    'Navigation',
    [
      ['Page Up / ↑', 'Previous slide'],
      ['Page Down / ↓', 'Next slide'],
      ['G', 'Toggle grid view'],
      ['F5', 'Start presentation'],
      ['Space + Drag', 'Pan canvas'],
      ['Right-click', 'Context menu'],
    ],
  ],
  ['Resize', [['Shift + Resize', 'Lock aspect ratio (unlock for images)']]],
  [
    'Presentation Mode',
    [
      ['→ / Space', 'Next slide'],
      ['←', 'Previous slide'],
      ['P', 'Toggle presenter view'],
      ['B', 'Black screen toggle'],
      ['W', 'White screen toggle'],
      ['Escape', 'Exit presentation'],
    ],
  ],
  ['Tools', [[keys('F'), 'Find & Replace']]],
]

export default function KeyboardShortcuts({ onClose }: { onClose: () => void }) {
  return (
    <Dialog open size="sm" onOpenChange={onClose} title="Keyboard Shortcuts">
      <DialogBody className="max-h-[80vh] overflow-y-auto pb-5">
        {shortcutGroups.map(([title, rows]) => (
          <section key={title}>
            <h3 className="mb-1 text-muted-foreground text-xs uppercase tracking-wide">{title}</h3>
            <dl>
              {rows.map(([key, description]) => (
                <div key={key} className="flex items-center justify-between gap-3 py-1">
                  <dt>{description}</dt>
                  <dd className="rounded border bg-muted px-1.5 py-0.5 text-xs">{key}</dd>
                </div>
              ))}
            </dl>
          </section>
        ))}
      </DialogBody>
    </Dialog>
  )
}
