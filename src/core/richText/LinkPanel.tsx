import { Popover } from '@base-ui/react/popover'
import type { Editor } from '@tiptap/core'
import { ExternalLink, Unlink } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { popupClass } from '#core/ui/popupClass.ts'
import { safeLink } from '#lib/richText/safeLink.ts'

const focusNow = (field: HTMLInputElement | null) => field?.focus({ preventScroll: true })

/** Where the selected text leads to. Without a selection the address itself is written. */
export function LinkPanel({ editor, onClose }: { editor: Editor; onClose: () => void }) {
  const stored = String(editor.getAttributes('link').href ?? '')
  const [typed, setTyped] = useState(stored)
  const [anchor] = useState(() => {
    const { from, to } = editor.state.selection
    return {
      getBoundingClientRect: () => {
        const start = editor.view.coordsAtPos(from)
        const end = editor.view.coordsAtPos(to)
        return new DOMRect(start.left, start.top, 0, end.bottom - start.top)
      },
    }
  })
  const close = () => {
    onClose()
    editor.commands.focus()
  }
  const apply = () => {
    const href = safeLink(typed)
    if (!href) return { address: 'Enter a web address or an e-mail address.' }
    const { empty } = editor.state.selection
    if (empty && !stored) {
      const text = { type: 'text', text: typed.trim(), marks: [{ type: 'link', attrs: { href } }] }
      editor.chain().focus().insertContent(text).unsetMark('link').run()
    } else editor.chain().focus().extendMarkRange('link').setLink({ href }).run()
    onClose()
  }
  return (
    <Popover.Root open onOpenChange={(open) => !open && close()}>
      <Popover.Portal>
        <Popover.Positioner anchor={anchor} align="start" sideOffset={6} className="z-50">
          <Popover.Popup
            data-overlay
            finalFocus={false}
            aria-label="Link"
            className={cn(popupClass, 'w-80 p-3')}
          >
            <Form aria-label="Link" onSubmit={apply} className="gap-2">
              <Field label="Address" name="address">
                <Input
                  // At once: whoever pressed the keys goes on typing, and would write over the text.
                  ref={focusNow}
                  value={typed}
                  onValueChange={setTyped}
                  placeholder="https://"
                />
              </Field>
              <div className="flex items-center gap-1">
                <Button type="submit" size="sm">
                  {stored ? 'Change' : 'Add link'}
                </Button>
                {stored && (
                  <>
                    <span className="flex-1" />
                    <IconButton
                      icon={ExternalLink}
                      label="Open"
                      size="icon-sm"
                      onClick={() => window.open(safeLink(stored), '_blank', 'noopener,noreferrer')}
                    />
                    <IconButton
                      icon={Unlink}
                      label="Remove link"
                      size="icon-sm"
                      onClick={() => {
                        editor.chain().focus().extendMarkRange('link').unsetLink().run()
                        onClose()
                      }}
                    />
                  </>
                )}
              </div>
            </Form>
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  )
}
