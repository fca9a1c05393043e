/*
 * Has a language model write a form from a description or translate a form's texts. Both actions
 * identify the caller, parse the body, require the editor role and name a payer before the model
 * is asked. Translating replies early, and what follows is the writing of a form. The schema
 * passed as answer gives the shape wanted from the model, and the code after each call turns the
 * result into the reply.
 */
import { z } from 'zod'
import { isLayoutOnly } from '#lib/forms/form.ts'
import { newQuestion, questionTypes } from '#lib/forms/questionTypes.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const text = z.string().max(5000)

export const body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('generate'),
    workspaceId: z.uuid(),
    /** What the form is for, in a sentence or two. */
    description: text.min(1),
  }),
  z.object({
    action: z.literal('translate'),
    workspaceId: z.uuid(),
    from: z.string().max(100),
    to: z.string().max(100),
    texts: z
      .array(z.object({ key: z.string().max(500), text }))
      .min(1)
      .max(200),
  }),
])

/**
 * z.enum wants a tuple with at least one entry, which the type of map doesn't promise. The cast
 * claims it, so questionTypes must not be empty.
 */
const typeNames = questionTypes.map(({ type }) => type) as [string, ...string[]]

/**
 * The shape of a written form. Optional parts are nullish, so null and a missing property both
 * pass, and the code that builds the questions has to cope with either.
 */
const written = z.object({
  title: z.string().max(200).describe('The name of the form'),
  description: z.string().max(500).nullish().describe('What it is for, in one sentence'),
  language: z
    .string()
    .regex(/^[a-z]{2}$/)
    .describe('In which it is written, as "en"'),
  questions: z
    .array(
      z.object({
        type: z.enum(typeNames),
        title: z.string().min(1).max(500),
        description: z.string().max(1000).nullish(),
        required: z.boolean().nullish(),
        options: z
          .array(z.string().min(1).max(200))
          .max(50)
          .nullish()
          .describe('For choices alone'),
        rows: z.array(z.string().max(200)).max(20).nullish().describe('For a matrix alone'),
        columns: z.array(z.string().max(200)).max(10).nullish().describe('For a matrix alone'),
      }),
    )
    .min(1)
    .max(40),
})

const formTask = `Write a form as it is described, in the language of the description. Begin with a "welcome" screen and end with a "thankyou" screen. Ask only for what the purpose needs, in plain and friendly words, one thing at a time, and take the most fitting type for each question. People answer on their phones.`

/** Writes forms from a description, and translates their texts. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  await requireWorkspaceRole(person, asked.workspaceId, 'editor')
  const payer = { userId: person.user.id, app: 'inquira' as const, workspaceId: asked.workspaceId }

  if (asked.action === 'translate') {
    const { from, to, texts } = asked
    // Short names in place of keys: less to read, and less to get wrong.
    const { translations: found } = await askModel(host, {
      payer,
      task: `Translate the texts of a form from ${from} to ${to}. They are questions and answers that people read on their phones. Keep names, and keep the tone.`,
      records: texts.map(({ text: source }, n) => ({ n, text: source })),
      answer: z.object({ translations: z.array(z.object({ n: z.int(), text: z.string() })) }),
      longest: 16_000,
      signal: request.signal,
    })
    // Gives an object from key to translated text. If the model answers the same n twice, the
    // later one wins; a text it leaves out has no entry.
    const translations = Object.fromEntries(
      found.flatMap(({ n, text: translated }) => {
        // n is the position in texts, so n = 1 belongs to the second text. With three texts, n = 5
        // or n = -1 finds no key, and that entry is dropped.
        const key = texts[n]?.key
        // Blank translations are dropped as well. The cut at 10,000 leaves twice the length that a
        // source text may have.
        return key && translated.trim() ? [[key, translated.slice(0, 10_000)]] : []
      }),
    )
    return reply({ translations })
  }

  // Takes the questions out, since they are rebuilt below, while the title, description and
  // language pass on unchanged.
  const { questions, ...form } = await askModel(host, {
    payer,
    task: formTask,
    input: [asked.description],
    answer: written,
    signal: request.signal,
  })
  // Spreading a falsy value adds nothing, so empty parts are left out of what newQuestion gets.
  // Options lose their duplicates, because ["Yes", "No", "Yes"] becomes ["Yes", "No"]. A matrix
  // gets its validation when it has at least one row and one column, and a type that is layout
  // alone is not required, whatever the model says.
  return reply({
    form: {
      ...form,
      questions: questions.map(({ type, title, description, required, options, rows, columns }) =>
        newQuestion(type, {
          title,
          ...(description && { description }),
          required: required === true && !isLayoutOnly(type),
          ...(options?.length && { options: [...new Set(options)] }),
          ...(type === 'matrix' &&
            rows?.length &&
            columns?.length && { validation: { matrixRows: rows, matrixColumns: columns } }),
        }),
      ),
    },
  })
}
