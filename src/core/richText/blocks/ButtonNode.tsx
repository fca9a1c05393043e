import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { Settings2 } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { safeLink } from '#lib/richText/safeLink.ts'

const actions: { value: 'insert_text' | 'open_link'; label: string }[] = [
  { value: 'insert_text', label: 'Insert text' },
  { value: 'open_link', label: 'Open a link' },
]

/** A button in a text: it writes a prepared text below itself, or opens a link. */
export function ButtonNode({ node, editor, getPos, updateAttributes }: NodeViewProps) {
  const label = String(node.attrs.label ?? '')
  const value = String(node.attrs.actionValue ?? '')
  const opensLink = node.attrs.actionType === 'open_link'
  const press = () => {
    const position = getPos()
    if (opensLink) {
      const address = safeLink(value)
      if (address) window.open(address, '_blank', 'noopener,noreferrer')
    } else if (editor.isEditable && value && position !== undefined) {
      const lines = value.split('\n').map((text) => ({
        type: 'paragraph',
        ...(text && { content: [{ type: 'text', text }] }),
      }))
      editor.commands.insertContentAt(position + node.nodeSize, lines)
    }
  }
  return (
    <NodeViewWrapper
      contentEditable={false}
      className="group/button my-2 flex w-fit items-center gap-1"
    >
      <Button variant="outline" disabled={!opensLink && !editor.isEditable} onClick={press}>
        {label || 'Button'}
      </Button>
      {editor.isEditable && (
        <Popover
          className="w-80"
          trigger={
            <IconButton
              icon={Settings2}
              label="Change button"
              size="icon-sm"
              className="not-group-hover/button:out-of-sight"
            />
          }
        >
          <div className="space-y-3">
            <Field label="Label">
              <Input value={label} onValueChange={(next) => updateAttributes({ label: next })} />
            </Field>
            <SegmentedControl
              label="When pressed"
              options={actions}
              value={opensLink ? 'open_link' : 'insert_text'}
              onValueChange={(actionType) => updateAttributes({ actionType })}
            />
            {opensLink ? (
              <Field label="Address" error={value && !safeLink(value) && 'Enter a web address.'}>
                <Input
                  value={value}
                  placeholder="https://"
                  onValueChange={(actionValue) => updateAttributes({ actionValue })}
                />
              </Field>
            ) : (
              <Field label="Text">
                <Textarea
                  value={value}
                  placeholder="Written below the button each time"
                  onChange={({ target }) => updateAttributes({ actionValue: target.value })}
                />
              </Field>
            )}
          </div>
        </Popover>
      )}
    </NodeViewWrapper>
  )
}
