import { createElement, Fragment, type ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { indentStep } from '#lib/papers/paper.ts'
import {
  type RichDocument,
  type RichMark,
  type RichNode,
  textAttribute,
} from '#lib/richText/document.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { CodeText } from './code/CodeText.tsx'
import './richText.css'

/** How an app's own nodes look to readers, by their type. */
export type NodeViews = Record<string, (node: RichNode, children: ReactNode) => ReactNode>

interface RichTextProps {
  content: RichDocument | null | undefined
  views?: NodeViews
  className?: string
}

/** With more blocks than this, only those on screen are drawn. */
export const longText = 200

/** Shows a rich text to readers, without loading the editor. */
export function RichText({ content, views = {}, className }: RichTextProps) {
  return (
    <div
      className={cn(
        'rich-text',
        (content?.content?.length ?? 0) > longText && 'long-text',
        className,
      )}
    >
      {content?.content?.map((block, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the blocks have no names and keep no state.
        <Fragment key={i}>{show(block, views, true)}</Fragment>
      ))}
    </div>
  )
}

const tags: Record<string, string> = {
  paragraph: 'p',
  blockquote: 'blockquote',
  bulletList: 'ul',
  orderedList: 'ol',
  listItem: 'li',
  tableRow: 'tr',
}
const markTags: Record<string, string> = {
  bold: 'strong',
  strong: 'strong',
  italic: 'em',
  em: 'em',
  underline: 'u',
  strike: 's',
  code: 'code',
  highlight: 'mark',
}

function show(node: RichNode, views: NodeViews, isTop = false): ReactNode {
  const children = node.content?.map((child, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: as above.
    <Fragment key={i}>{show(child, views)}</Fragment>
  ))
  const view = views[node.type]
  if (view) return view(node, children)
  if (node.type === 'text') return (node.marks ?? []).reduceRight(withMark, node.text as ReactNode)
  // Each block begins on the side on which its own first letter does.
  const dir = isTop ? 'auto' : undefined
  const align = textAttribute(node, 'textAlign')
  const { attrs = {} } = node
  const indent = Number(attrs.indent) || 0
  const style =
    align || indent > 0
      ? {
          ...(align && { textAlign: align as 'center' }),
          ...(indent > 0 && { marginInlineStart: `${indent * indentStep}mm` }),
        }
      : undefined
  switch (node.type) {
    case 'heading':
      return createElement(
        `h${Math.min(6, Math.max(1, Number(attrs.level) || 2))}`,
        { dir, style },
        children,
      )
    case 'paragraph':
      return (
        <p dir={dir} style={style}>
          {children ?? <br />}
        </p>
      )
    case 'hardBreak':
      return <br />
    case 'horizontalRule':
      return <hr />
    case 'orderedList':
      return (
        <ol dir={dir} start={Number(attrs.start) || 1}>
          {children}
        </ol>
      )
    case 'taskList':
      return (
        <ul dir={dir} data-type="taskList">
          {children}
        </ul>
      )
    case 'taskItem':
      return (
        <li data-checked={attrs.checked === true}>
          <label>
            <input type="checkbox" checked={attrs.checked === true} disabled aria-label="Done" />
          </label>
          <div>{children}</div>
        </li>
      )
    case 'codeBlock':
      return <CodeText node={node} />
    case 'image':
      return <Picture node={node} />
    case 'table':
      return (
        <div className="tableWrapper">
          <table dir={dir}>
            <tbody>{children}</tbody>
          </table>
        </div>
      )
    case 'tableHeader':
    case 'tableCell':
      return createElement(
        node.type === 'tableHeader' ? 'th' : 'td',
        { colSpan: Number(attrs.colspan) || 1, rowSpan: Number(attrs.rowspan) || 1 },
        children,
      )
    default:
      return tags[node.type] ? createElement(tags[node.type]!, { dir, style }, children) : children
  }
}

function Picture({ node }: { node: RichNode }) {
  const source = textAttribute(node, 'src') ?? ''
  if (!/^(https?:|data:image\/|blob:)/i.test(source)) return null
  return <img src={source} alt={textAttribute(node, 'alt') ?? ''} loading="lazy" />
}

function withMark(children: ReactNode, mark: RichMark): ReactNode {
  if (mark.type === 'link') {
    const address = safeLink(mark.attrs?.href)
    return address ? (
      <a href={address} target="_blank" rel="noopener noreferrer nofollow">
        {children}
      </a>
    ) : (
      children
    )
  }
  if (mark.type === 'textStyle') {
    const style = {
      fontFamily: textAttribute(mark, 'fontFamily'),
      fontSize: textAttribute(mark, 'fontSize'),
    }
    return <span style={style}>{children}</span>
  }
  return markTags[mark.type] ? createElement(markTags[mark.type]!, null, children) : children
}
