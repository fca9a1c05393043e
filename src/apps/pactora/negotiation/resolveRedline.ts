/*
 * Settles a redline, and on acceptance works its words into the contract's text first. The new
 * text is made here from the stored document, then sent together with the status in a single
 * database call. If the words can't be placed, an error is thrown before that call, so the redline
 * keeps its status.
 */
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { readObject, readText } from '#lib/read.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { type Replaced, replaceWords } from '#lib/richText/replaceWords.ts'
import type { Redline } from './negotiation.ts'

/**
 * Keyed by the problems replaceWords can report, so a new kind there fails to compile until it has
 * a message here.
 */
const problems: Record<Extract<Replaced, { problem: string }>['problem'], string> = {
  gone: 'The words that this changes no longer stand in the text. Look at how it reads now.',
  several: 'These words stand in the text more than once. Quote more of the sentence.',
  field: 'This changes a value of the contract itself, such as its price. Change it there.',
  apart: 'This goes from one part of the text into another. Ask for one change in each.',
}

/**
 * Each line becomes its own paragraph. An empty line gets no content at all, not an empty text
 * node: "A", a blank line and "B" make three paragraphs, the middle one bare.
 */
const paragraphs = (text: string) =>
  text.split('\n').map(
    (words): RichNode => ({
      type: 'paragraph',
      ...(words && { content: [{ type: 'text', text: words }] }),
    }),
  )

/** The contract's text with the change in it; nothing where the contract came as a file. */
async function changedText({ contract_id, original_text, proposed_text }: Redline) {
  const document = dataOf(
    await supabase
      .from('scrivana_documents')
      .select('id, variables')
      .match({ record_table: 'pactora_contracts', record_id: contract_id })
      .maybeSingle(),
  )
  // Without a document the list is empty, so text is undefined and the next line returns for both
  // cases.
  const [text] = document ? await callDatabase('scrivana_text', { p_document_id: document.id }) : []
  if (!document || !text) return undefined
  const variables = readObject(document.variables)
  const content = (text.content ?? { type: 'doc', content: [] }) as unknown as RichNode
  const proposed = proposed_text?.trim() ?? ''
  // What replaces nothing stands at the end.
  if (!original_text?.trim()) {
    // Copies the top-level list and leaves the loaded content as it was.
    const all = [...(content.content ?? []), ...paragraphs(proposed)]
    return { p_content: { ...content, content: all }, p_text_revision: text.revision }
  }
  // A variable node carries a name, not its words, so its value is looked up for the comparison
  // with the quoted text. Other nodes give undefined here. The revision read with the text goes
  // back with the result, telling the database call which text the change was built on.
  const replaced = replaceWords(content, original_text, proposed, ({ type, attrs }) =>
    type === 'variable' ? readText(variables[String(attrs?.variableName)], '') : undefined,
  )
  if ('problem' in replaced) throw new BackendError('conflict', problems[replaced.problem])
  return { p_content: replaced.document, p_text_revision: text.revision }
}

const changes = [
  'pactora_redlines',
  'pactora_contracts',
  'pactora_approvals',
  'scrivana_documents',
  'history',
] as const

/** Turns a change down, or accepts it: its words then stand in the contract's text. */
export const updateRedlineStatus = (redline: Redline, status: 'accepted' | 'rejected') =>
  write({
    run: async () => {
      // Either text is enough: only an original is a deletion, only a proposal an addition. As one
      // of them has words, changedText never appends a blank proposal.
      const hasWords = redline.original_text?.trim() || redline.proposed_text?.trim()
      const isChange = status === 'accepted' && redline.change_type !== 'comment' && hasWords
      // Rejections, comments and redlines without words skip the text, and only their status is
      // sent.
      const text = isChange ? await changedText(redline) : undefined
      await callDatabase('resolve_redline', {
        p_id: redline.id,
        p_status: status,
        ...(text && { ...text, p_content: text.p_content as never }),
      })
    },
    changes,
    success: 'Redline updated',
    failure: 'Failed to update redline',
  })
