/*
 * Has a model proofread a text, and returns its findings together with their places. A request
 * first has to show who sends it, fit the expected shape and come from somebody with a role in the
 * workspace. Then a model is chosen and the settings are turned into a written task. What comes
 * back is filtered by the same settings and looked up in the text.
 */
import { z } from 'zod'
import { checkTypes, placeFindings } from '#lib/writing/issues.ts'
import { proseloLanguages } from '#lib/writing/proselo.ts'
import { type CheckRules, keepWanted } from '#lib/writing/settings.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { modelsOf } from '../_shared/ai/models.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const word = z.string().max(40)
/**
 * A kind of check may be left out of enabledChecks and then counts as off. The tone and the
 * readability go into the task word for word, so their length is limited.
 */
export const body = z.object({
  workspaceId: z.uuid(),
  text: z.string().max(50_000),
  language: word,
  model: z.string().max(100),
  settings: z.object({
    defaultTone: word,
    enabledChecks: z.partialRecord(z.enum(checkTypes), z.boolean()),
    readabilityTarget: word,
    sensitivity: word,
    ignoreCapitalization: z.boolean(),
    ignoreNumbers: z.boolean(),
    maxIssuesLimit: z.number().int().min(1).max(500),
  }),
})

/**
 * `before` tells apart words that occur more than once. It may be missing, as at the very start of
 * a text, and is then empty.
 */
const answer = z.object({
  issues: z.array(
    z.object({
      type: z.enum(checkTypes),
      original: z.string().describe('The wrong words, copied exactly from the text'),
      before: z.string().default('').describe('The three words right before them, copied exactly'),
      correction: z.string().describe('What stands there instead'),
      reason: z.string().describe('Why, in one short sentence'),
    }),
  ),
  gradeLevel: z
    .number()
    .optional()
    .describe('The school year, 1 to 18, whose pupils read the text with ease'),
})

/** The settings' model that is meant by an id such as "google/gemini": services may leave out the maker. */
const modelFor = async (host: FunctionHost, id: string) => {
  const models = await modelsOf(host, 'proselo')
  // "google/gemini-2.5-pro" fits a model of that full name or one called "gemini-2.5-pro",
  // whichever is listed first. An unknown id isn't refused: the first model takes its place, and
  // the answer names the one used.
  return (models.find(({ name }) => name === id || name === id.split('/').at(-1)) ?? models[0])
    ?.name
}

function taskFor(language: string, rules: CheckRules): string {
  const { enabledChecks, ignoreCapitalization, ignoreNumbers, maxIssuesLimit } = rules
  // Both "auto" and a code that isn't listed leave this undefined, and the model is told to find
  // out the language.
  const named = proseloLanguages.find(({ code }) => code === language && code !== 'auto')?.name
  // A setting that is off leaves false in the list, which the filter removes, so the task gets no
  // empty lines.
  return [
    `You proofread a text. ${named ? `It is written in ${named}.` : 'Find out its language first.'}`,
    `Look for mistakes of these kinds alone: ${checkTypes.filter((type) => enabledChecks[type]).join(', ')}. List them in the order of the text, at most ${maxIssuesLimit}.`,
    'Name only what is wrong for certain. Leave alone names, terms, quotations, and spellings that any country uses. A text without mistakes has an empty list: that is a good answer.',
    'Keep each passage as short as it can be, and never let two overlap.',
    enabledChecks.style &&
      `The tone is meant to be ${rules.defaultTone}, and the text ${rules.readabilityTarget} to read. ${
        rules.sensitivity === 'high'
          ? 'Name everything about its style that could be better.'
          : rules.sensitivity === 'low'
            ? 'Name nothing about its style but what misleads readers.'
            : 'Name of its style only what clearly disturbs.'
      }`,
    ignoreCapitalization && 'Pay no attention to capital letters.',
    ignoreNumbers && 'Pay no attention to numbers.',
    'Give each reason in the language of the text.',
  ]
    .filter(Boolean)
    .join('\n')
}

/** Finds the mistakes in a text. Where they stand is looked up in the text: models can't count letters. */
export default async function check(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, text, language, model: wanted, settings } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId)
  if (!text.trim()) throw new Refusal(400, 'invalid_request', 'There is no text to check.')
  const model = await modelFor(host, wanted)
  // With every check off the model isn't asked, so the call costs nothing.
  if (!Object.values(settings.enabledChecks).includes(true)) {
    return reply({ issues: [], model })
  }
  const { issues, gradeLevel } = await askModel(host, {
    payer: { userId: person.user.id, app: 'proselo', workspaceId },
    model,
    task: taskFor(language, settings),
    input: [text],
    answer,
    signal: request.signal,
  })
  // The task already states these wishes, but a model may overlook them, so they are applied once
  // more to its answer.
  const found = keepWanted(issues, settings)
  // The places count from the start of the text as it was sent, including any leading spaces:
  // trimming serves only the test for emptiness above.
  return reply({ issues: placeFindings(text, found), gradeLevel, model })
}
