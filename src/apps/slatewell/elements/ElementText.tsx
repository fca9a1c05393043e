import { type CSSProperties, useEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useDraft } from '#core/ui/useDraft.ts'
import { readText } from '#lib/read.ts'
import type { BoardElement } from '../records/elements.ts'
import { type ElementActions, useElementWork } from './elementActions.ts'
import type { Look } from './look.ts'
import { textInset } from './shapeParts.ts'

export const textStyle = (look: Look): CSSProperties => ({
  color: look.fontColor,
  fontSize: look.fontSize,
  fontFamily: look.fontFamily,
  fontWeight: look.isBold ? 700 : undefined,
  fontStyle: look.isItalic ? 'italic' : undefined,
  textDecoration:
    [look.isUnderlined && 'underline', look.isStruck && 'line-through'].filter(Boolean).join(' ') ||
    undefined,
  textAlign: look.textAlign,
  lineHeight: 1.35,
})

/** A text that is too long for its element begins at the top, or its first words would be the ones that are missing. */
const placeOf = {
  top: 'items-start',
  middle: '[align-items:safe_center]',
  bottom: '[align-items:safe_end]',
}

interface ElementTextProps {
  element: BoardElement
  look: Look
  /** The key of the content in which the text lies. */
  name?: string
  placeholder?: string
  /** Enter ends it. */
  isOneLine?: boolean
  className?: string
  style?: CSSProperties
}

/** An element's text, which is written where it stands. */
export function ElementText({
  element,
  look,
  name = 'text',
  placeholder = '',
  isOneLine = false,
  className,
  style,
}: ElementTextProps) {
  const { actions, isEdited } = useElementWork(element.id)
  const text = readText(element.content[name], '')
  const shared = 'w-full whitespace-pre-wrap [overflow-wrap:anywhere]'
  return (
    <div
      className={cn('flex size-full', placeOf[look.verticalAlign], className)}
      style={{ ...textStyle(look), ...style }}
    >
      {isEdited && actions ? (
        <WrittenText
          {...{ element, actions, name, text, placeholder, isOneLine }}
          className={shared}
        />
      ) : (
        <div className={shared} dir="auto">
          {text}
        </div>
      )}
    </div>
  )
}

interface WrittenTextProps {
  element: BoardElement
  actions: ElementActions
  name: string
  text: string
  placeholder: string
  isOneLine: boolean
  className: string
}

function WrittenText({
  element,
  actions,
  name,
  text,
  placeholder,
  isOneLine,
  className,
}: WrittenTextProps) {
  const node = useRef<HTMLDivElement>(null)
  const { id, content } = element
  const grown = useRef<number>(undefined)
  const draft = useDraft(text, (typed, seen) => {
    const height = heightFor(element, node.current) ?? grown.current
    actions.update(
      id,
      { content: { ...content, [name]: typed }, ...(height && { height }) },
      seen === undefined ? undefined : { content: { ...content, [name]: seen } },
    )
    if (grown.current) actions.grow(id)
    grown.current = undefined
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: what stands there when the writing begins
  useEffect(() => {
    const field = node.current!
    field.replaceChildren(text)
    field.focus({ preventScroll: true })
    getSelection()?.selectAllChildren(field)
  }, [])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field of the page can't stand in the middle of a shape
    <div
      ref={node}
      role="textbox"
      aria-label="Text"
      aria-multiline
      tabIndex={0}
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      dir="auto"
      data-placeholder={placeholder}
      className={cn(
        className,
        'min-h-[1em] cursor-text select-text outline-none empty:before:opacity-50 empty:before:content-[attr(data-placeholder)]',
      )}
      onInput={({ currentTarget }) => {
        // A browser leaves a break behind where the last letter was taken out.
        // biome-ignore lint/performance/useDomNodeTextContent: it alone knows where lines end
        const typed = currentTarget.innerText.replace(/\n$/, '')
        if (!typed) currentTarget.textContent = ''
        draft.onChange({ target: { value: typed } })
        const height = heightFor(element, currentTarget)
        if (!height) return
        grown.current = height
        actions.grow(id, height)
      }}
      onBlur={() => {
        draft.onBlur()
        actions.endEditing()
      }}
      onKeyDown={(event) => {
        event.stopPropagation()
        // Enter also ends a word that is still being composed, as in Japanese.
        if (event.nativeEvent.isComposing) return
        const isEnd = isOneLine || event.metaKey || event.ctrlKey
        if (event.key === 'Escape' || (event.key === 'Enter' && isEnd)) {
          event.preventDefault()
          event.currentTarget.blur()
        }
      }}
    />
  )
}

/** Room for all that was written: a text that is cut off looks different in each browser. */
function heightFor(element: BoardElement, field: HTMLElement | null): number | undefined {
  const box = field?.closest<HTMLElement>('[data-text-box]')
  if (!box) return undefined
  const missing = Math.max(
    box.scrollHeight - box.clientHeight,
    field!.offsetHeight - field!.parentElement!.clientHeight,
  )
  if (missing <= 1) return undefined
  // A diamond has to grow by more than its text, which has only a part of its height.
  const roomOf = (height: number) => {
    const { top, bottom } = textInset(element.type, { width: element.width, height })
    return height - top - bottom
  }
  const share = roomOf(element.height + 1) - roomOf(element.height)
  return element.height + Math.ceil(missing / share)
}
