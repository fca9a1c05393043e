/*
 * Draws the simpler board elements as React components: notes, text, stickers, pictures, frames,
 * code and callouts. Each one takes its style from lookOf, but asks the raw style where its own
 * default differs from the general one. Text goes through ElementText; Frame, Note and Code show
 * it only while they are being edited and a finished rendering otherwise. Sizes and insets that
 * paintElement also uses should be changed in both places, or an element will look different on
 * the canvas.
 */
import { CircleCheck, Info, Lightbulb, OctagonAlert, TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { CodeText } from '#core/richText/code/CodeText.tsx'
import { RichText } from '#core/richText/RichText.tsx'
import { Picture } from '#core/stage/picture/Picture.tsx'
import { readFilled, readOneOf, readText } from '#lib/read.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { cssColor, isLight } from './colors.ts'
import { ElementText } from './ElementText.tsx'
import { useElementWork } from './elementActions.ts'
import type { DrawnProps } from './elementKind.ts'
import { lookOf } from './look.ts'
import { ShapeElement } from './ShapeElement.tsx'

/**
 * The raw radius is checked because look.borderRadius is 8 when nothing is set, while a sticky
 * note should then have 4, as it has in paintNote.
 */
export function Sticky({ element }: DrawnProps) {
  const look = lookOf(element)
  return (
    <div
      data-text-box
      className="size-full overflow-hidden p-3"
      style={{
        background: look.fill,
        borderRadius: typeof element.style.borderRadius === 'number' ? look.borderRadius : 4,
        boxShadow: look.shadow || undefined,
      }}
    >
      <ElementText element={element} look={look} placeholder="Write something" />
    </div>
  )
}

/**
 * Without a fill of its own the look gives "transparent", so the board shows through behind the
 * letters.
 */
export function TextElement({ element }: DrawnProps) {
  const look = lookOf(element)
  return (
    <div
      data-text-box
      className="size-full overflow-hidden p-1"
      style={{ background: look.fill, borderRadius: 4 }}
    >
      <ElementText element={element} look={look} placeholder="Text" />
    </div>
  )
}

export function Sticker({ element }: DrawnProps) {
  // The shorter side sets the size, so the sign fits a box of any proportions: 60 by 100 gives
  // 49.2 pixels. paintSticker uses the same factor.
  const size = Math.min(element.width, element.height)
  return (
    <div
      className="grid size-full place-items-center leading-none"
      style={{ fontSize: size * 0.82 }}
    >
      {readText(element.content.emoji, '⭐')}
    </div>
  )
}

/**
 * The border depends on the raw stroke, because look.stroke has a default and would put a border
 * around every picture. The picture is stretched to the box and not cropped, just as drawImage
 * does on the canvas.
 */
export function ImageElement({ element }: DrawnProps) {
  const look = lookOf(element)
  const src = readFilled(element.content.src)
  return (
    <div
      className="relative size-full overflow-hidden"
      style={{
        borderRadius: look.borderRadius,
        boxShadow: look.shadow || undefined,
        border: element.style.stroke
          ? `${look.strokeWidth}px ${look.strokeDash} ${look.stroke}`
          : undefined,
      }}
    >
      {src && (
        <Picture
          src={src}
          alt={readText(element.content.alt, '')}
          className="size-full object-fill"
        />
      )}
    </div>
  )
}

/**
 * Only the title can be edited, and it sits above the box, so it takes no room from what lies in
 * the frame. The border is 1 wide unless the style sets a width, since the look alone would make
 * it 2.
 */
export function FrameElement({ element }: DrawnProps) {
  const { style, content } = element
  const { actions, isEdited } = useElementWork(element.id)
  const look = lookOf(element)
  // Used only for display: the word "Frame" appears when neither field is filled, but is not
  // handed to the editor as text.
  const title = readFilled(content.title) ?? readFilled(content.text) ?? 'Frame'
  const color = cssColor(style.fontColor, 'var(--muted-foreground)')
  return (
    <div
      className="relative size-full"
      style={{
        background: cssColor(style.fill, 'color-mix(in oklab, var(--card) 70%, transparent)'),
        border: `${style.strokeWidth ? look.strokeWidth : 1}px ${look.strokeDash} ${cssColor(style.stroke, 'var(--border)')}`,
        borderRadius: typeof style.borderRadius === 'number' ? look.borderRadius : 8,
      }}
    >
      <div className="absolute bottom-full left-0 flex min-h-6 w-full items-end">
        {isEdited && actions ? (
          <ElementText
            element={element}
            name="title"
            isOneLine
            look={{
              ...look,
              textAlign: 'left',
              verticalAlign: 'middle',
              fontSize: 14,
              fontColor: color,
            }}
          />
        ) : (
          <span
            className="block min-w-0 truncate pb-0.5 font-medium leading-tight"
            dir="auto"
            // Sections are found from afar, too.
            style={{ color, fontSize: 'max(14px, calc(12 * var(--px, 1px)))' }}
          >
            {title}
          </span>
        )}
      </div>
    </div>
  )
}

export function Note({ element }: DrawnProps) {
  const { isEdited } = useElementWork(element.id)
  const look = lookOf(element)
  const markdown = readText(element.content.markdown, '')
  // Parsing is repeated only when the markdown itself changes, not when the note is moved or gets
  // another colour.
  const content = useMemo(() => fromMarkdown(markdown), [markdown])
  const ground = cssColor(element.style.fill, 'var(--card)')
  // A chosen colour comes first. Without one, the look's text colour was picked to suit look.fill,
  // which says nothing useful when that is transparent, as the note then stands on the card
  // colour; the theme's foreground goes with that. With a real fill the look's choice fits.
  const color = element.style.fontColor
    ? look.fontColor
    : look.fill === 'transparent'
      ? 'var(--foreground)'
      : look.fontColor
  return (
    <div
      data-text-box
      className="size-full overflow-hidden p-3"
      style={{
        background: ground,
        color,
        fontSize: look.fontSize,
        border: `${element.style.strokeWidth ? look.strokeWidth : 1}px ${look.strokeDash} ${cssColor(element.style.stroke, 'var(--border)')}`,
        borderRadius: look.borderRadius,
        boxShadow: look.shadow || undefined,
      }}
    >
      {isEdited ? (
        <ElementText
          element={element}
          name="markdown"
          look={{
            ...look,
            textAlign: 'left',
            verticalAlign: 'top',
            fontFamily: 'var(--font-mono)',
            fontColor: color,
          }}
        />
      ) : (
        <RichText content={content} className="text-[1em]" />
      )}
    </div>
  )
}

export function Code({ element }: DrawnProps) {
  const { isEdited } = useElementWork(element.id)
  const look = lookOf(element)
  const { code, language } = element.content
  // Wraps the plain code in the node form that CodeText takes. The memo keeps the same node object
  // until code or language changes, so a new render of the element does not hand over a new one.
  const node = useMemo(
    () => ({
      type: 'codeBlock',
      attrs: { language: readText(language, 'plaintext'), wrap: true },
      content: [{ type: 'text', text: readText(code, '') }],
    }),
    [code, language],
  )
  // The class below follows this ground and not the theme of the page, so a dark code box keeps
  // light letters on a light board. Its text colour is therefore a theme variable and not
  // look.fontColor.
  const ground = cssColor(element.style.fill, '#1e1e2e')
  return (
    <div
      data-text-box
      className={`size-full overflow-hidden p-3 ${isLight(ground) ? 'light' : 'dark'}`}
      style={{
        background: ground,
        color: 'var(--foreground)',
        fontSize: look.fontSize,
        borderRadius: look.borderRadius,
        boxShadow: look.shadow || undefined,
      }}
    >
      {isEdited ? (
        <ElementText
          element={element}
          name="code"
          look={{
            ...look,
            textAlign: 'left',
            verticalAlign: 'top',
            fontFamily: 'var(--font-mono)',
            fontColor: 'var(--foreground)',
          }}
        />
      ) : (
        <div className="rich-text text-[1em] [&_.code-block]:m-0! [&_pre]:border-0! [&_pre]:bg-transparent! [&_pre]:p-0!">
          <CodeText node={node} />
        </div>
      )}
    </div>
  )
}

/**
 * The keys are the values stored in content.variant, and calloutVariants is taken from them, so a
 * new entry here is accepted when read without further changes.
 */
const variants = {
  info: { icon: Info, color: '#3b82f6', pale: '#eff6ff' },
  success: { icon: CircleCheck, color: '#10b981', pale: '#ecfdf5' },
  warning: { icon: TriangleAlert, color: '#f59e0b', pale: '#fffbeb' },
  danger: { icon: OctagonAlert, color: '#ef4444', pale: '#fef2f2' },
  tip: { icon: Lightbulb, color: '#8b5cf6', pale: '#f5f3ff' },
}
export const calloutVariants = Object.keys(variants) as (keyof typeof variants)[]

/** A speech bubble with a sign, a title and a text. */
export function Callout({ element }: DrawnProps) {
  const { style, content } = element
  // An unknown or absent variant reads as "info", so the lookup cannot come back empty.
  const { icon: Icon, color, pale } = variants[readOneOf(content.variant, calloutVariants, 'info')]
  // The element's style is spread last, so a stroke or fill that someone chose replaces the
  // variant's colour, while the icon keeps it.
  const bubble = { strokeWidth: 1.5, stroke: color, fill: pale, ...style }
  // A callout starts its text at the upper left in size 13, unlike lookOf's defaults, so these go
  // in beneath the element's own style. The object is new on each render, which means the look is
  // worked out afresh and the one kept for the element itself stays untouched.
  const look = lookOf({
    ...element,
    style: { textAlign: 'left', verticalAlign: 'top', fontSize: 13, ...style },
  })
  // Without a chosen fill the bubble has the variant's pale colour, which lookOf does not know,
  // and that is light in every theme, so the ink is a fixed dark one.
  const ink = style.fill ? look.fontColor : '#1e293b'
  // The shape gets empty content, so that title and text come only from the box laid over it. That
  // box has more padding below than at the sides, which keeps the text off the lower part of the
  // bubble.
  return (
    <>
      <ShapeElement element={{ ...element, content: {}, style: bubble }} />
      <div data-text-box className="absolute inset-0 flex gap-2.5 overflow-hidden p-3 pb-6">
        <Icon aria-hidden className="mt-0.5 size-4.5 shrink-0" style={{ color }} />
        <div
          className="flex min-w-0 flex-1 flex-col"
          style={{ color: ink, fontSize: look.fontSize }}
        >
          {readFilled(content.title) && (
            <span className="truncate font-semibold" dir="auto">
              {String(content.title)}
            </span>
          )}
          <ElementText
            element={element}
            look={{ ...look, fontColor: ink }}
            className="min-h-0 flex-1"
          />
        </div>
      </div>
    </>
  )
}
