/*
 * Answers three kinds of request for help with a legal template: a whole draft, one section, or
 * the clauses that are absent. A request passes the same gates in order, the caller, the body and
 * then the editor role in the workspace that it names, before a model is asked. The branches
 * differ in the task, the input and the shape of the answer; `ask` adds what they share.
 */
import { z } from 'zod'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

/**
 * Spread into all three bodies, so that the role check and `ask` can read these fields before
 * `action` is told apart.
 */
const place = {
  workspaceId: z.uuid(),
  language: z.string().max(20),
  jurisdictions: z.array(z.string().max(100)).max(50),
}

/**
 * `wish` is trimmed before its length is checked, so one made of blanks alone is refused.
 */
export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('draft'), ...place, wish: z.string().trim().min(1).max(10_000) }),
  z.object({
    action: z.literal('section'),
    ...place,
    template: z.string().max(300),
    title: z.string().max(500),
    /** The titles of the other sections. */
    others: z.array(z.string().max(500)).max(300),
  }),
  z.object({
    action: z.literal('clauses'),
    ...place,
    template: z.string().max(300),
    category: z.string().max(100),
    text: z.string().max(200_000),
    known: z.array(z.string().max(500)).max(300),
  }),
])

const fields =
  'Where a document of this kind differs from one to the next, write a field as {{party_name}}: lower-case English words joined by underscores.'
const noLaw =
  'Name no statute, case or authority unless the request names it: nobody could check it before it is signed.'

/**
 * At least one character, so an empty section fails the schema instead of passing as a draft.
 */
const markdown = z.string().min(1).max(100_000)

/** Drafts templates and sections, and says which clauses a template lacks. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  await requireWorkspaceRole(person, asked.workspaceId, 'editor')
  // Puts the sentences that hold for all three actions after the task. With the jurisdictions
  // Austria and Italy it ends in “The law of Austria, Italy applies.”; with none, that sentence is
  // left out. The payer is the person together with the workspace whose role was checked above.
  const ask = <Answer>(task: string, input: string[], answer: z.ZodType<Answer>) =>
    askModel(host, {
      payer: { userId: person.user.id, app: 'juriva', workspaceId: asked.workspaceId },
      task: `${task} ${noLaw} Write in the language “${asked.language}”.${
        asked.jurisdictions.length ? ` The law of ${asked.jurisdictions.join(', ')} applies.` : ''
      }`,
      input,
      answer,
      signal: request.signal,
    })
  switch (asked.action) {
    case 'draft':
      return reply(
        await ask(
          `Draft a legal template in sections, each with its text in Markdown, without headings in it. ${fields}`,
          [asked.wish],
          z.object({
            title: z.string().min(1).max(300),
            summary: z.string().max(1000),
            sections: z
              .array(z.object({ title: z.string().max(500), text: markdown }))
              .min(1)
              .max(60),
          }),
        ),
      )
    case 'section':
      return reply(
        await ask(
          `Draft one section of a legal template in Markdown, without its title. ${fields}`,
          [
            `Template: ${asked.template}\nSection: ${asked.title}`,
            `The other sections, which say the rest:\n${asked.others.join('\n')}`,
          ],
          z.object({ text: markdown }),
        ),
      )
    // The list may be empty here, which is the answer for a complete template, while a draft needs
    // at least one section.
    case 'clauses':
      return reply(
        await ask(
          'Say which clauses this template lacks and should have, the most important first, and why in one sentence each. Name none that it has. Where it is complete, name none.',
          [
            `Template: ${asked.template} (${asked.category})\nIts sections: ${asked.known.join('; ')}`,
            asked.text,
          ],
          z.object({
            suggestions: z
              .array(
                z.object({
                  title: z.string().min(1).max(300),
                  priority: z.enum(['high', 'medium', 'low']),
                  rationale: z.string().max(1000),
                }),
              )
              .max(12),
          }),
        ),
      )
  }
}
