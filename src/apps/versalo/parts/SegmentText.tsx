import { cn } from '#core/ui/cn.ts'
import { extractTags } from '#lib/localisation/tags.ts'

const looks: Record<string, string> = {
  variable: 'bg-success-tint text-success',
  printf: 'bg-warning-tint text-warning',
  entity: 'bg-accent text-muted-foreground',
}

/** A tag in few letters: "<strong class="x">" reads as "strong". */
const shortLabel = (tag: string) => {
  const name = /^<(\/?[\w:-]+)/.exec(tag)?.[1]
  return name ?? (tag.length > 18 ? `${tag.slice(0, 17)}…` : tag)
}

/** Text with its tags and placeholders as chips, so that nobody takes them for words. */
export function SegmentText({ text, find }: { text: string; find?: string }) {
  const tags = extractTags(text)
  if (tags.length === 0) return <Found text={text} find={find} />
  const parts = []
  let at = 0
  for (const { start, end, text: tag, type } of tags) {
    if (start > at) parts.push(<Found key={at} text={text.slice(at, start)} find={find} />)
    parts.push(
      <span
        key={`tag ${start}`}
        title={tag}
        className={cn(
          'mx-px inline-block cursor-default select-all rounded-sm px-1 align-baseline font-mono text-[0.85em] leading-normal',
          looks[type] ?? 'bg-primary-tint text-primary',
        )}
      >
        {shortLabel(tag)}
      </span>,
    )
    at = end
  }
  if (at < text.length) parts.push(<Found key={at} text={text.slice(at)} find={find} />)
  return <>{parts}</>
}

/** Marks each place where some words stand, whatever their case. */
export function Found({ text, find = '' }: { text: string; find?: string }) {
  const sought = find.trim()
  if (!sought) return <>{text}</>
  const pattern = new RegExp(`(${sought.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')})`, 'gi')
  return (
    <>
      {text.split(pattern).map((part, i) =>
        i % 2 ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text keep their order
          <mark key={i} className="rounded-xs bg-warning-tint text-foreground">
            {part}
          </mark>
        ) : (
          part
        ),
      )}
    </>
  )
}
