import { NodeViewContent, type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { PaintBucket } from 'lucide-react'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { IconChoice } from '#core/icons/IconPicker.tsx'
import { cn } from '#core/ui/cn.ts'
import { PopoverAt } from '#core/ui/Popover.tsx'
import { readFilled } from '#lib/read.ts'
import { nameCallout } from './calloutIds.ts'
import { calloutColors, calloutShade } from './palette.ts'

/**
 * A line that stands out, with an icon and a background. What chooses them is only there while it is
 * open, since a long text may have hundreds of callouts.
 */
export function CalloutView({ node, editor, getPos, updateAttributes }: NodeViewProps) {
  const { id, color } = node.attrs
  const icon = readFilled(node.attrs.icon) ?? null
  const { isEditable } = editor
  const [choosing, setChoosing] = useState<'icon' | 'background'>()
  const iconButton = useRef<HTMLButtonElement>(null)
  const colorButton = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (!id && isEditable) nameCallout(editor, getPos)
  }, [id, isEditable, editor, getPos])
  const change = (attributes: { icon?: string | null; color?: string }) => {
    updateAttributes(attributes)
    setChoosing(undefined)
  }
  const pressed = choosing === 'icon' ? iconButton : colorButton
  return (
    <NodeViewWrapper
      className="callout group/callout"
      style={{ '--shade': calloutShade(color) } as CSSProperties}
    >
      {isEditable ? (
        <button
          ref={iconButton}
          type="button"
          contentEditable={false}
          aria-label="Change callout icon"
          onClick={() => setChoosing('icon')}
          className="callout-icon rounded-md hover:bg-accent"
        >
          {icon ? (
            <IconDisplay icon={icon} className="size-5" />
          ) : (
            <span className="px-0.5 text-muted-foreground text-xs">Add icon</span>
          )}
        </button>
      ) : (
        icon && (
          <span contentEditable={false} className="callout-icon">
            <IconDisplay icon={icon} className="size-5" />
          </span>
        )
      )}
      <NodeViewContent className="min-w-0 flex-1" />
      {isEditable && (
        <button
          ref={colorButton}
          type="button"
          contentEditable={false}
          aria-label="Change callout background"
          onClick={() => setChoosing('background')}
          className="rounded-md p-0.5 text-muted-foreground not-group-hover/callout:out-of-sight hover:bg-accent"
        >
          <PaintBucket aria-hidden className="size-4" />
        </button>
      )}
      {choosing && (
        <PopoverAt
          anchor={pressed.current}
          label={choosing === 'icon' ? 'Icon' : 'Background'}
          returnFocus={pressed}
          onClose={() => setChoosing(undefined)}
          className={choosing === 'icon' ? 'w-90' : undefined}
        >
          {choosing === 'icon' ? (
            <IconChoice icon={icon} onChoose={(next) => change({ icon: next })} />
          ) : (
            <Backgrounds color={String(color)} onChoose={(next) => change({ color: next })} />
          )}
        </PopoverAt>
      )}
    </NodeViewWrapper>
  )
}

function Backgrounds({ color, onChoose }: { color: string; onChoose: (color: string) => void }) {
  const current = calloutColors.some((name) => name === color) ? color : 'default'
  return (
    <>
      <p className="mb-2 font-medium text-sm">Background</p>
      <div className="grid grid-cols-5 gap-1.5">
        {calloutColors.map((name) => (
          <button
            key={name}
            type="button"
            aria-label={`Set background ${name}`}
            aria-pressed={name === current}
            onClick={() => onChoose(name)}
            style={{ '--shade': calloutShade(name) } as CSSProperties}
            className={cn(
              'callout-swatch size-7 rounded-md border',
              name === current && 'ring-2 ring-ring',
            )}
          />
        ))}
      </div>
    </>
  )
}
