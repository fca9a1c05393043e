import { type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { AlignCenter, AlignLeft, AlignRight, Captions, type LucideIcon, Trash2 } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { popupClass } from '#core/ui/popupClass.ts'
import { clamp } from '#lib/number.ts'
import { readFilled } from '#lib/read.ts'

interface MediaFrameProps
  extends Pick<NodeViewProps, 'node' | 'editor' | 'updateAttributes' | 'deleteNode' | 'selected'> {
  /** What stands in it: "Picture". */
  label: string
  /** Pictures and videos have a width and a side; a file fills its line. */
  isSizable?: boolean
  /** Further buttons. */
  tools?: ReactNode
  children: ReactNode
}

const sides: [value: string | null, label: string, icon: LucideIcon][] = [
  [null, 'Align left', AlignLeft],
  ['center', 'Align center', AlignCenter],
  ['right', 'Align right', AlignRight],
]

/** A picture, video, sound or file in a text, with its size, side and caption. */
export function MediaFrame({ isSizable, label, tools, children, ...view }: MediaFrameProps) {
  const { node, editor, updateAttributes, deleteNode, selected } = view
  const { isEditable } = editor
  const figure = useRef<HTMLElement>(null)
  const [dragged, setDragged] = useState<number>()
  const [isCaptioned, setCaptioned] = useState(false)
  const caption = readFilled(node.attrs.caption)
  const align = readFilled(node.attrs.align)
  const width = dragged ?? (Number(node.attrs.width) || undefined)
  return (
    <NodeViewWrapper className="media" data-align={align}>
      <figure ref={figure} style={isSizable ? { width } : undefined} className="group/media">
        <div className="relative">
          {children}
          {isEditable && isSizable && (
            <WidthHandle
              figure={figure}
              align={align}
              width={width}
              onDrag={setDragged}
              onWidth={(next) => {
                setDragged(undefined)
                updateAttributes({ width: next, ...('height' in node.attrs && { height: null }) })
              }}
            />
          )}
          {isEditable && (
            <div
              role="toolbar"
              aria-label={label}
              className={cn(
                popupClass,
                // Reaches out of a picture that is narrower.
                'absolute right-[min(0.375rem,calc(100%-11.5rem))] z-10 flex p-0.5 transition-opacity',
                // A file's own buttons stay free.
                isSizable ? 'top-1.5' : 'bottom-full',
                // They would cover it: a finger presses it first.
                !selected &&
                  'not-group-hover/media:out-of-sight pointer-coarse:not-group-focus-within/media:hidden',
              )}
            >
              {isSizable &&
                sides.map(([side, name, icon]) => (
                  <IconButton
                    key={name}
                    icon={icon}
                    label={name}
                    size="icon-sm"
                    aria-pressed={(align ?? null) === side}
                    className="aria-pressed:text-primary"
                    onClick={() => updateAttributes({ align: side })}
                  />
                ))}
              <IconButton
                icon={Captions}
                label="Caption"
                size="icon-sm"
                onClick={() => setCaptioned(true)}
              />
              {tools}
              <IconButton
                icon={Trash2}
                label={`Remove ${label.toLowerCase()}`}
                size="icon-sm"
                onClick={deleteNode}
              />
            </div>
          )}
        </div>
        {isEditable && (caption || isCaptioned) ? (
          <figcaption>
            <textarea
              rows={1}
              // biome-ignore lint/a11y/noAutofocus: it was just asked for.
              autoFocus={isCaptioned}
              aria-label="Caption"
              placeholder="Write a caption…"
              value={String(node.attrs.caption ?? '')}
              onChange={({ target }) => updateAttributes({ caption: target.value || null })}
              onBlur={() => setCaptioned(false)}
              onKeyDown={(event) => {
                if (event.key !== 'Enter' && event.key !== 'Escape') return
                event.preventDefault()
                editor.commands.focus()
              }}
              className="field-sizing-content w-full resize-none bg-transparent text-center outline-none"
            />
          </figcaption>
        ) : (
          caption && <figcaption>{caption}</figcaption>
        )}
      </figure>
    </NodeViewWrapper>
  )
}

interface WidthHandleProps {
  figure: React.RefObject<HTMLElement | null>
  align: string | undefined
  width: number | undefined
  onDrag: (width: number) => void
  onWidth: (width: number) => void
}

const leastWidth = 80
const step = 20

/** Drags the width on the side that is free, or changes it by arrow keys. */
function WidthHandle({ figure, align, width, onDrag, onWidth }: WidthHandleProps) {
  const start = useRef<{ x: number; width: number }>(undefined)
  const room = () => figure.current?.parentElement?.clientWidth ?? 1000
  const current = () => figure.current?.offsetWidth ?? 0
  const within = (next: number) => Math.round(clamp(next, leastWidth, room()))
  const isLeft = align === 'right'
  const widthAt = (x: number) => {
    const moved = (x - (start.current?.x ?? x)) * (isLeft ? -1 : 1)
    // A centred one grows on both sides.
    return within((start.current?.width ?? 0) + moved * (align === 'center' ? 2 : 1))
  }
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label="Width"
      aria-valuemin={leastWidth}
      aria-valuemax={1200}
      aria-valuenow={width ?? 0}
      aria-valuetext={width ? `${width} pixels` : 'Its own size'}
      data-side={isLeft ? 'left' : 'right'}
      // Else the browser would drag the whole picture.
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        start.current = { x: event.clientX, width: current() }
      }}
      onPointerMove={(event) => start.current && onDrag(widthAt(event.clientX))}
      onPointerUp={(event) => {
        if (start.current && event.clientX !== start.current.x) onWidth(widthAt(event.clientX))
        start.current = undefined
      }}
      onKeyDown={(event) => {
        const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
        if (!way) return
        event.preventDefault()
        onWidth(within(current() + way * step))
      }}
      className="media-handle"
    />
  )
}
