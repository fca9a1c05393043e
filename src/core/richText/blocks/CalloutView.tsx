import { NodeViewContent, type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { PaintBucket } from 'lucide-react'
import { type CSSProperties, useEffect, useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { IconPicker } from '#core/icons/IconPicker.tsx'
import { cn } from '#core/ui/cn.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { readFilled } from '#lib/read.ts'
import { nameCallout } from './calloutIds.ts'
import { calloutColors, calloutShade } from './palette.ts'

/** A line that stands out, with an icon and a background. */
export function CalloutView({ node, editor, getPos, updateAttributes }: NodeViewProps) {
  const { id, color } = node.attrs
  const icon = readFilled(node.attrs.icon) ?? null
  const { isEditable } = editor
  useEffect(() => {
    if (!id && isEditable) nameCallout(editor, getPos)
  }, [id, isEditable, editor, getPos])
  return (
    <NodeViewWrapper
      className="callout group/callout"
      style={{ '--shade': calloutShade(color) } as CSSProperties}
    >
      <span contentEditable={false} className="callout-icon">
        {isEditable ? (
          <IconPicker
            icon={icon}
            onChange={(next) => updateAttributes({ icon: next })}
            trigger={
              <button
                type="button"
                aria-label="Change callout icon"
                className="-m-0.5 rounded-md p-0.5 hover:bg-accent"
              >
                {icon ? (
                  <IconDisplay icon={icon} className="size-5" />
                ) : (
                  <span className="px-0.5 text-muted-foreground text-xs">Add icon</span>
                )}
              </button>
            }
          />
        ) : (
          icon && <IconDisplay icon={icon} className="size-5" />
        )}
      </span>
      <NodeViewContent className="min-w-0 flex-1" />
      {isEditable && (
        <span contentEditable={false}>
          <BackgroundButton
            color={String(color)}
            onChange={(next) => updateAttributes({ color: next })}
          />
        </span>
      )}
    </NodeViewWrapper>
  )
}

function BackgroundButton({
  color,
  onChange,
}: {
  color: string
  onChange: (color: string) => void
}) {
  const [open, setOpen] = useState(false)
  const current = calloutColors.some((name) => name === color) ? color : 'default'
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      align="end"
      title="Background"
      trigger={
        <button
          type="button"
          aria-label="Change callout background"
          className="rounded-md p-1 text-muted-foreground opacity-0 hover:bg-accent focus-visible:opacity-100 group-hover/callout:opacity-100 data-popup-open:opacity-100"
        >
          <PaintBucket aria-hidden className="size-4" />
        </button>
      }
    >
      <div className="grid grid-cols-5 gap-1.5">
        {calloutColors.map((name) => (
          <button
            key={name}
            type="button"
            aria-label={`Set background ${name}`}
            aria-pressed={name === current}
            onClick={() => {
              onChange(name)
              setOpen(false)
            }}
            style={{ '--shade': calloutShade(name) } as CSSProperties}
            className={cn(
              'callout-swatch size-7 rounded-md border',
              name === current && 'ring-2 ring-ring',
            )}
          />
        ))}
      </div>
    </Popover>
  )
}
