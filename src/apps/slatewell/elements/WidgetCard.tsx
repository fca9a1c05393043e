/*
 * Frames a widget's content in a styled card with an editable title above it. Whether the element
 * is active decides both if the title can be written and if useRoomToWrite gets the actions to
 * work with. Colours, font size and corner radius fall back to the card's own defaults where the
 * style sets none.
 */
import { type ReactNode, useRef } from 'react'
import { readText } from '#lib/read.ts'
import type { BoardElement } from '../records/elements.ts'
import { cssColor } from './colors.ts'
import { changeContent, useElementWork } from './elementActions.ts'
import { InlineField } from './InlineField.tsx'
import { lookOf } from './look.ts'
import { useRoomToWrite } from './useRoomToWrite.ts'

interface WidgetCardProps {
  element: BoardElement
  /** What it is called until somebody names it. */
  title?: string
  children: ReactNode
  /**
   * Leaves out the title row, so the body has the whole card.
   */
  isPlain?: boolean
}

/**
 * Asks the style first, since 13 is the default for cards and lookOf is used only for a size that
 * was really set.
 */
export const cardFontSize = (element: BoardElement): number =>
  typeof element.style.fontSize === 'number' ? lookOf(element).fontSize : 13

/** The card on which widgets and frameworks stand, with their title. */
export function WidgetCard({ element, title, children, isPlain }: WidgetCardProps) {
  const { style, content } = element
  const look = lookOf(element)
  // An active element is expected to come with actions: the title's handler relies on it without a
  // check.
  const { actions, isActive } = useElementWork(element.id)
  const body = useRef<HTMLDivElement>(null)
  useRoomToWrite(body, element, isActive ? actions : undefined)
  // A stroke width of 2 is drawn as 1 pixel, while others stay as they are, so 3 remains 3. While
  // the card is active, an unnamed title is left empty with the default as its placeholder;
  // otherwise the default is shown as text. That way the default never stands in the field as if
  // somebody had typed it.
  return (
    <div
      data-text-box
      // Not hidden: that could still be scrolled, and would stay so after somebody wrote at its end.
      className="flex size-full flex-col overflow-clip p-3 leading-snug"
      style={{
        fontSize: cardFontSize(element),
        fontFamily: look.fontFamily,
        color: cssColor(style.fontColor, 'var(--foreground)'),
        background: cssColor(style.fill, 'var(--card)'),
        border: `${look.strokeWidth === 2 ? 1 : look.strokeWidth}px solid ${cssColor(style.stroke, 'var(--border)')}`,
        borderRadius: typeof style.borderRadius === 'number' ? look.borderRadius : 10,
        boxShadow: look.shadow || undefined,
      }}
    >
      {!isPlain && (
        <div className="mb-2 shrink-0 font-semibold text-[1.08em]">
          <InlineField
            label="Title"
            placeholder={title}
            value={readText(content.title, '') || (isActive ? '' : (title ?? ''))}
            onChange={
              isActive ? (next) => changeContent(actions!, element, { title: next }) : undefined
            }
          />
        </div>
      )}
      <div ref={body} className="relative min-h-0 flex-1">
        {children}
      </div>
    </div>
  )
}
