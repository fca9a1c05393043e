import { writePdf } from '#lib/papers/writePdf.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { toBlocks } from '#lib/richText/toPaper.ts'
import { requireModestText } from '../papers/requireModestText.ts'
import { Refusal } from '../reply.ts'

interface ConsentText {
  title: string
  description: string | null
  body_markdown: string | null
  effective_date: string | null
}

const dayText = (day: string) =>
  new Intl.DateTimeFormat('en-GB', { dateStyle: 'long', timeZone: 'UTC' }).format(new Date(day))

/** The consent as the directors read and sign it. */
export async function consentPaper(
  consent: ConsentText,
  companyName: string,
  directors: readonly { name: string }[],
) {
  const { title, description, body_markdown: text, effective_date: day } = consent
  requireModestText(`${title}${description ?? ''}${text ?? ''}`, 50_000)
  const pdf = await writePdf({
    title,
    author: companyName,
    blocks: [
      { kind: 'heading', level: 1, text: title },
      {
        kind: 'paragraph',
        text: `Written consent of the board of ${companyName}, in place of a meeting.${day ? ` It takes effect on ${dayText(day)}.` : ''}`,
      },
      ...(description ? [{ kind: 'paragraph' as const, text: description }] : []),
      ...toBlocks(fromMarkdown(text ?? '')),
      {
        kind: 'signatures',
        parties: directors.map(({ name }) => ({ heading: 'Director', name })),
      },
    ],
  })
  if (pdf.unwritten.length > 0) {
    throw new Refusal(
      422,
      'unwritable',
      `The consent can't show these characters yet: ${pdf.unwritten.slice(0, 10).join(' ')}. Write them in Latin letters.`,
    )
  }
  return { pdf, title }
}
