import DOMPurify from 'dompurify'
import { type CSSProperties, useEffect, useMemo, useRef } from 'react'
import { beginStep } from '#core/live/offerUndo.ts'
import { readText } from '#lib/read.ts'
import type { SlideElement } from '../model/slide.ts'
import { useWriting, type Writing } from './writing.ts'

const inline = {
  ALLOWED_TAGS: [
    'b',
    'strong',
    'i',
    'em',
    'u',
    's',
    'sub',
    'sup',
    'big',
    'small',
    'br',
    'font',
    'div',
    'p',
  ],
  // A colour and nothing else: no address, no style.
  ALLOWED_ATTR: ['color'],
}

interface TextProps {
  element: SlideElement
  className?: string
  style?: CSSProperties
}

/** An element's own text: to be read, or written in its place. */
export function WrittenText(props: TextProps) {
  const writing = useWriting()
  return writing ? <Written {...props} writing={writing} /> : <ReadText {...props} />
}

function ReadText({ element: { content }, className, style }: TextProps) {
  const html = readText(content.html, '')
  const text = readText(content.text, '')
  const clean = useMemo(() => (html ? DOMPurify.sanitize(html, inline) : ''), [html])
  const look = {
    className: `whitespace-pre-wrap [overflow-wrap:anywhere] ${className ?? ''}`,
    style,
  }
  if (clean) {
    // biome-ignore lint/security/noDangerouslySetInnerHtml: nothing is left in it but the marks above
    return <div dir="auto" {...look} dangerouslySetInnerHTML={{ __html: clean }} />
  }
  const list = readText(content.listType, '')
  if (!/^(bullet|unordered|numbered|ordered)$/.test(list)) {
    return (
      <div dir="auto" {...look}>
        {text}
      </div>
    )
  }
  const isNumbered = /^(numbered|ordered)$/.test(list)
  const lines = text.split('\n')
  const numberOf = (at: number) => lines.slice(0, at + 1).filter(Boolean).length
  return (
    <div dir="auto" {...look}>
      {lines.map((line, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have an order and no names
        <span key={i} className="flex gap-[0.5em]">
          <span aria-hidden className="min-w-[0.6em] shrink-0">
            {line ? (isNumbered ? `${numberOf(i)}.` : '•') : ''}
          </span>
          <span className="min-w-0 flex-1">{line || '\u200b'}</span>
        </span>
      ))}
    </div>
  )
}

/** The letter at a point of the screen, before which one goes on writing. */
function caretAt({ x, y }: { x: number; y: number }): Range | undefined {
  const found = document.caretPositionFromPoint?.(x, y)
  if (!found) return undefined
  const range = document.createRange()
  range.setStart(found.offsetNode, found.offset)
  return range
}

const pause = 1200

function Written({ element, writing, className, style }: TextProps & { writing: Writing }) {
  const box = useRef<HTMLDivElement>(null)
  const began = useRef(element)
  const latest = useRef({ element, writing })
  latest.current = { element, writing }
  useEffect(() => {
    const field = box.current!
    let stored = readText(began.current.content.text, '')
    let timer: ReturnType<typeof setTimeout> | undefined
    field.textContent = stored
    // What is written in the next cell is taken back by itself.
    beginStep()
    field.focus({ preventScroll: true })
    const { at, isNew } = latest.current.writing
    const range = (at && caretAt(at)) ?? document.createRange()
    if (!field.contains(range.startContainer)) {
      range.selectNodeContents(field)
      if (!isNew) range.collapse(false)
    }
    getSelection()?.removeAllRanges()
    getSelection()?.addRange(range)

    const save = () => {
      clearTimeout(timer)
      // A field that holds one line ends it with another.
      const text = (field.textContent ?? '').replace(/\n$/, '')
      if (text === stored) return
      const now = latest.current
      // The old marks would show the old words.
      const isSame = readText(now.element.content.text, '') === stored
      const hasMarks = now.element.content.html !== undefined
      now.writing.save(
        now.element,
        { text, ...(hasMarks && { html: null }) },
        isSame ? undefined : { text: stored },
      )
      stored = text
    }
    const later = () => {
      clearTimeout(timer)
      timer = setTimeout(save, pause)
    }
    const end = () => {
      save()
      latest.current.writing.end()
    }
    field.addEventListener('input', later)
    field.addEventListener('blur', end)
    addEventListener('pagehide', save)
    return () => {
      field.removeEventListener('blur', end)
      removeEventListener('pagehide', save)
      save()
    }
  }, [])
  return (
    // biome-ignore lint/a11y/useSemanticElements: it stands in a slide, as large as its text
    <div
      ref={box}
      role="textbox"
      tabIndex={0}
      aria-multiline
      aria-label="Text"
      dir="auto"
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      className={`min-w-[0.5em] cursor-text select-text whitespace-pre-wrap outline-none [overflow-wrap:anywhere] ${className ?? ''}`}
      style={{ ...style, WebkitTextFillColor: undefined }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.stopPropagation()
        event.currentTarget.blur()
      }}
    />
  )
}
