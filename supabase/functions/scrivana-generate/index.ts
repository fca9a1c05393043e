import { z } from 'zod'
import { documentTypes } from '#lib/documents/documentTypes.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { withVariables } from '#lib/richText/splitTexts.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  workspaceId: z.uuid(),
  prompt: z.string().trim().min(1).max(10_000),
  documentType: z.string().max(60).nullish(),
})

const answer = z.object({
  title: z.string().describe('A short name for the document, without quotation marks'),
  markdown: z.string().min(1).describe('The whole document'),
})

const task = `You draft business documents that professionals send without rewriting them.

Write the whole document that is described, in the language of the description: complete, exact and plain, with the sections that an experienced person would expect in it, and without explanations around it.

- Use Markdown: one # title, ## sections, lists and tables where they help. No HTML.
- Number the clauses of contracts as "1.1" at the beginning of their paragraph.
- Invent no names, figures, dates or facts. Where one is needed and not given, write a variable in snake_case such as {{client_name}}, the same one wherever the same thing is meant.
- End a document that is signed with a table that has a column for each party, with rows for signature, name and date.`

/** Drafts a document from a description, in the form that documents are stored in. */
export default async function generate(request: Request, host: FunctionHost) {
  try {
    const person = await caller(request, host)
    const { workspaceId, prompt, documentType } = await readBody(request, body)
    await requireWorkspaceRole(person, workspaceId)
    const type = documentTypes.find(({ value }) => value === documentType)
    const { title, markdown } = await askModel(host, {
      payer: { userId: person.user.id, app: 'scrivana', workspaceId },
      task,
      input: [...(type ? [`Kind of document: ${type.label}`] : []), prompt],
      answer,
      // A whole contract, from a sentence.
      longest: 16_000,
      signal: request.signal,
    })
    return reply({ title, content: withVariables(fromMarkdown(markdown)) })
  } catch (error) {
    // Here `error` is the sentence that the user reads.
    if (!(error instanceof Refusal)) throw error
    return reply(
      { ...error.more, error: error.message, code: error.code },
      { status: error.status },
    )
  }
}
