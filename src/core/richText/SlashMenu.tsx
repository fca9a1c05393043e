import { Popover } from '@base-ui/react/popover'
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { cn } from '#core/ui/cn.ts'
import { Kbd } from '#core/ui/Kbd.tsx'
import { optionClass, popupClass } from '#core/ui/popupClass.ts'
import { ownKeysOf } from './blockChoice.ts'
import { useKeys } from './keys/userKeys.ts'
import type { TextAction } from './kit.ts'
import { chooseSlashItem, slashMenuOf, slashOptionId } from './slashKeys.ts'

/** What can be put into the text, beside the slash that asked for it. The text keeps the focus. */
export function SlashMenu({ editor }: { editor: Editor }) {
  const menu = useEditorState({ editor, selector: () => slashMenuOf(editor.state) })
  const usualKeysOf = useKeys()
  const keysOf = (item: TextAction) => ownKeysOf(item, editor) ?? usualKeysOf(item)
  if (!menu) return null
  const anchor = {
    getBoundingClientRect: () => {
      const { left, top, bottom } = editor.view.coordsAtPos(menu.from)
      return new DOMRect(left, top, 0, bottom - top)
    },
  }
  return (
    <Popover.Root open>
      <Popover.Portal>
        <Popover.Positioner anchor={anchor} align="start" sideOffset={6} className="z-50">
          <Popover.Popup
            initialFocus={false}
            finalFocus={false}
            role="listbox"
            aria-label="Insert"
            className={cn(popupClass, 'max-h-72 w-64 overflow-y-auto p-1')}
          >
            {menu.items.map((item, i) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are pressed in the text.
              // biome-ignore lint/a11y/useFocusableInteractive: as above.
              <div
                key={slashOptionId(i)}
                id={slashOptionId(i)}
                ref={i === menu.chosen ? intoView : undefined}
                role="option"
                aria-selected={i === menu.chosen}
                data-highlighted={i === menu.chosen ? '' : undefined}
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => chooseSlashItem(editor, i)}
                className={cn(optionClass, 'hover:bg-accent')}
              >
                <item.icon aria-hidden className="text-muted-foreground" />
                <span className="min-w-0 flex-1 truncate">{item.label}</span>
                {keysOf(item) && <Kbd keys={keysOf(item)!} />}
              </div>
            ))}
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  )
}

const intoView = (option: HTMLElement | null) => option?.scrollIntoView({ block: 'nearest' })
