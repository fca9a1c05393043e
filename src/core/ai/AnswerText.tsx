import { createElement, type ReactNode, useMemo } from 'react'
import { type Components, Streamdown } from 'streamdown/core'
import { cn } from '#core/ui/cn.ts'
import { fenceFormulas } from '#lib/richText/markdownFormulas.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { Formula } from '../richText/blocks/Formula.tsx'
import { AnswerCode } from './AnswerCode.tsx'
import '../richText/richText.css'

interface AnswerTextProps {
  /** Markdown, which may end anywhere. */
  text: string
  isStreaming?: boolean
  className?: string
}

/** What the renderer gives to an element, as far as one is asked for here. */
type Props = Partial<Record<'node' | 'className' | 'children' | 'href' | 'alt', unknown>>

/** An element as the page's own texts have it, without the renderer's classes. */
const plain =
  (tag: string) =>
  ({ node: _, className: __, ...props }: Props) =>
    createElement(tag, props)

const tags =
  'p ul ol li code h1 h2 h3 h4 h5 h6 strong em del blockquote hr thead tbody tr th td'.split(' ')

/** Begins a code span that is a formula. */
const formulaSign = '\uE000'

const components: Components = {
  ...Object.fromEntries(tags.map((tag) => [tag, plain(tag)])),
  inlineCode: ({ children }: Props) => {
    const text = String(children)
    if (!text.startsWith(formulaSign)) return <code>{children as ReactNode}</code>
    return <Formula latex={text.slice(formulaSign.length)} isInline />
  },
  pre: AnswerCode,
  table: ({ children }: Props) => (
    <div className="tableWrapper">
      <table>{children as ReactNode}</table>
    </div>
  ),
  a: ({ href, children }: Props) => {
    const address = safeLink(href)
    return address ? (
      <a href={address} target="_blank" rel="noopener noreferrer nofollow">
        {children as ReactNode}
      </a>
    ) : (
      (children as ReactNode)
    )
  },
  // Never loaded: its address could carry what the model has read to whoever owns it.
  img: ({ alt }: Props) => (
    <span className="text-muted-foreground">[{String(alt || 'picture')}]</span>
  ),
}

/**
 * The first twenty quotes and lists that a line opens in each other. The renderer gives up on a thousand of them, and
 * nobody could open that chat any more. Dashes alone are a rule.
 */
const deep = /^(?![-* \t]+$)((?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])[ \t])){20})/gm
/** Not seen, and no space: what follows is text. */
const noSpace = '\u200b'

/** What a model writes, also while it is still writing. It looks like the page's own texts. */
export function AnswerText({ text, isStreaming = false, className }: AnswerTextProps) {
  const markdown = useMemo(
    () =>
      fenceFormulas(text, (latex) => `\`${formulaSign}${latex}\``).replace(deep, `$1${noSpace}`),
    [text],
  )
  return (
    <Streamdown
      mode={isStreaming ? 'streaming' : 'static'}
      isAnimating={isStreaming}
      dir="auto"
      controls={false}
      components={components}
      // Each block fades in as it comes. Word by word, a long answer would stall the page.
      className={cn('rich-text', isStreaming && '*:animate-appear', className)}
    >
      {markdown}
    </Streamdown>
  )
}
