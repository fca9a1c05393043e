/*
 * Pairs each kind of question about contracts with an instruction in words and the Zod schema that
 * its answer has to fit. The short texts and shapes at the top are shared parts, put together
 * inside `questions`, so a change to one of them reaches several questions at once. `Question` and
 * `questionNames` are read off the keys of that object, so a new entry there is enough to add a
 * question to both.
 */
import { z } from 'zod'

const texts = z.array(z.string())
const level = z.enum(['critical', 'high', 'medium', 'low', 'none'])
/**
 * Goes into the tasks that work from a given text or description. `generate_template` does without
 * it, because a complete template has to say more than its description does.
 */
const ground =
  'Go by the text alone: what it doesn’t say, leave out. Write for a business reader, in plain words and in the language of the text.'
/**
 * A clause can be good for one party and bad for the other, so the questions that weigh a text
 * need a point of view.
 */
const side = 'Judge it for the company that asks, which may have to sign it.'

/**
 * `due_date_text` is required and keeps the wording, while `due_date` may be null or left out:
 * “within 30 days of delivery” fills the first and leaves the second empty, as it names no
 * calendar day.
 */
const obligation = z.object({
  priority: z.enum(['high', 'medium', 'low']),
  type: z.string().describe('In one or two words: payment, report, delivery, notice, insurance'),
  due_date_text: z.string().describe('As the text says it, such as "within 30 days of delivery"'),
  due_date: z.iso.date().nullish().describe('Only where the text names this very day'),
  description: z.string().describe('What has to be done, as one sentence'),
  obligated_party: z.string(),
})
/**
 * A plain object and not a z.object, so that it can be spread into larger answers. A score of 72
 * fits; 72.5 and 101 don't.
 */
const risk = {
  risk_score: z.int().min(0).max(100).describe('0 harms nobody, 100 should never be signed'),
  explanation: z.string().describe('Two or three sentences on what matters most'),
}

/** What can be asked about contracts, with the shape of each answer. */
export const questions = {
  analyze_clause: {
    task: `Judge the risk of this contract clause. ${side} ${ground}`,
    answer: z.object({
      ...risk,
      risk_level: level,
      plain_language: z.string().nullish(),
      issues: texts.nullish().describe('What makes it risky, each as one sentence'),
      suggestions: texts.nullish().describe('How to word it better, each as one sentence'),
    }),
  },
  suggest_clause: {
    task: `Write a contract clause as it is described. ${ground} Leave what isn’t known as a name in double braces, such as {{counterparty}}.`,
    answer: z.object({ title: z.string(), body: z.string(), clause_type: z.string().nullish() }),
  },
  summarize_contract: {
    task: `Summarize this contract. ${ground}`,
    answer: z.object({
      summary: z.string().describe('For an executive, in three to five sentences'),
      key_terms: z.array(z.object({ term: z.string(), detail: z.string() })),
      risk_areas: texts,
      parties_involved: texts,
      duration: z.string().nullish(),
    }),
  },
  extract_obligations: {
    task: `List what the parties have to do under this contract. ${ground}`,
    answer: z.object({ obligations: z.array(obligation).max(100) }),
  },
  redline_suggestions: {
    task: `Suggest changes to this contract text. ${side} Take "original_text" word for word from it, as short as makes sense, so that it can be found and replaced. ${ground}`,
    answer: z.object({
      overall_assessment: z.string(),
      suggestions: z
        .array(
          z.object({
            severity: z.enum(['critical', 'important', 'minor']),
            original_text: z.string(),
            suggested_text: z.string(),
            reason: z.string(),
          }),
        )
        .max(30),
    }),
  },
  plain_language_summary: {
    task: `Say in plain words what this legal text means. ${ground}`,
    answer: z.object({ summary: z.string(), key_points: texts, watch_out_for: texts }),
  },
  generate_template: {
    task: 'Write a contract template as it is described: complete, balanced and ready to be adapted, in Markdown with numbered headings. What changes from one contract to the next is a name in double braces, such as {{counterparty}}, {{our_company}}, {{effective_date}}, {{contract_value}}, {{governing_law}} and {{jurisdiction}}.',
    answer: z.object({
      name: z.string(),
      description: z.string(),
      content: z.string(),
      variables: texts.nullish(),
    }),
  },
  review_contract: {
    task: `Read this contract for the company that keeps it: summarize it, judge its risk, and list what has to be done under it. ${side} ${ground}`,
    answer: z.object({
      ...risk,
      summary: z.string().describe('In three to five sentences'),
      obligations: z.array(obligation).max(100),
    }),
  },
} as const

export type Question = keyof typeof questions
/**
 * Object.keys is typed as string[], hence the cast. It also promises at least one name, which
 * holds as long as `questions` has an entry.
 */
export const questionNames = Object.keys(questions) as [Question, ...Question[]]
