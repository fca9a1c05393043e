import { splitMarks } from '#lib/inlineMarks.ts'

const tags = { code: 'code', bold: 'strong', italic: 'em' } as const

/** What somebody wrote, with its **bold**, *italic* and `code`. */
export const MarkedText = ({ text }: { text: string }) =>
  splitMarks(text).map((run, i) => {
    const Tag = run.mark ? tags[run.mark] : 'span'
    // biome-ignore lint/suspicious/noArrayIndexKey: the runs of one text keep their places.
    return <Tag key={i}>{run.text}</Tag>
  })
