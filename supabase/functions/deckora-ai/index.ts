/*
 * Answers three kinds of request about a presentation with a language model: planning an outline,
 * writing the slides of an outline, and chatting about a deck. The body is parsed into one of
 * three shapes by its action, the caller's role is checked for the workspace named there, and one
 * model call follows with a schema for its answer. Writing and chatting share the slide schema and
 * the rules text that says how to fill it. All three replies carry the same four keys, with those
 * that don't apply undefined.
 */
import { z } from 'zod'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const kind = z
  .enum([
    'title',
    'two-column',
    'three-stats',
    'full-image',
    'quote',
    'comparison',
    'timeline',
    'icon-grid',
    'chart-focus',
    'table-content',
  ])
  .describe('How the slide is arranged')
/**
 * Used in both directions: it checks the outline that a client sends with 'write' and shapes the
 * model's answer to 'outline'. A plan that came back can therefore be sent on as it is, or edited
 * within the same limits.
 */
const outline = z
  .array(
    z.object({ kind, title: z.string().max(200), points: z.array(z.string().max(300)).max(8) }),
  )
  .min(1)
  .max(30)

/**
 * The outline action adds min(1) to this, so it needs a description. The write action takes an
 * empty one and still has the outline to go by.
 */
const text = z.string().max(5000)

export const body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('outline'),
    workspaceId: z.uuid(),
    description: text.min(1),
    count: z.number().int().min(1).max(30),
  }),
  z.object({
    action: z.literal('write'),
    workspaceId: z.uuid(),
    description: text,
    outline,
  }),
  z.object({
    action: z.literal('chat'),
    workspaceId: z.uuid(),
    /** What the deck says, slide by slide. */
    deck: z.array(z.string().max(5000)).max(300),
    messages: z
      .array(z.object({ isOwn: z.boolean(), text }))
      .min(1)
      .max(40),
  }),
])

const item = z.object({
  title: z.string().max(120).optional(),
  text: z.string().max(400).optional().describe('Points each on a line of its own'),
  value: z.string().max(40).optional().describe('A figure, a date or a step'),
  icon: z
    .string()
    .regex(/^lucide:[a-z\d-]{1,40}$/)
    .optional()
    .describe('Such as "lucide:rocket"'),
})
/**
 * One flat shape for every kind. Which optional parts belong to which kind stands in the rules
 * text alone, so a timeline without items still passes the schema.
 */
const slide = z.object({
  kind,
  title: z.string().max(160),
  subtitle: z.string().max(200).optional(),
  items: z.array(item).max(6).optional(),
  chart: z
    .object({
      type: z.enum(['bar', 'line', 'area', 'pie', 'donut']),
      labels: z.array(z.string().max(60)).min(1).max(12),
      series: z
        .array(z.object({ label: z.string().max(60), values: z.array(z.number()).max(12) }))
        .min(1)
        .max(3),
    })
    .optional(),
  rows: z
    .array(z.array(z.string().max(120)).max(6))
    .max(8)
    .optional(),
  notes: z.string().max(3000).optional().describe('What the speaker says, in full sentences'),
  hasInventedFigures: z
    .boolean()
    .describe('True where any figure, name or date on it does not stand in the description'),
})

/**
 * Keep this in step with the kinds in the enum: one added there without a line here leaves the
 * model without a word on which parts to fill.
 */
const rules = `Write in the language of the description. Few words on each slide; the speaker says the rest.
- title, quote: title and subtitle alone
- two-column, comparison: two items with title and text
- three-stats: three items with value and title
- full-image: title, subtitle, and one item whose text says what the picture should show
- timeline: three to five items with value and title
- icon-grid: three to six items with icon, title and text
- chart-focus: chart, and up to two items
- table-content: rows, the first one their headings
Take figures from the description. Where one is needed that isn't there, write a plausible sample and say so in hasInventedFigures.`

/** Writes what slides say. The page lays them out. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const { workspaceId } = asked
  // Comes after reading the body, which names the workspace, and before the model call, for which
  // that workspace is given as payer.
  await requireWorkspaceRole(person, workspaceId, 'editor')
  const common = {
    payer: { userId: person.user.id, app: 'deckora' as const, workspaceId },
    signal: request.signal,
  }
  if (asked.action === 'outline') {
    // The number of slides asked for stands in the task alone. The schema holds the answer to 1 to
    // 30, whatever the count was.
    const plan = await askModel(host, {
      ...common,
      task: `Plan a presentation of ${asked.count} slides, in the language of the description. Begin with a title slide. Choose for each slide the kind that fits what it says, and vary them.`,
      input: [asked.description],
      answer: z.object({ title: z.string().max(200), slides: outline }),
    })
    return reply({ title: plan.title, outline: plan.slides, slides: undefined, text: undefined })
  }
  if (asked.action === 'write') {
    const written = await askModel(host, {
      ...common,
      task: `Write the slides of a presentation after its outline: one for each entry, of the same kind and in the same order.\n${rules}`,
      input: [asked.description, JSON.stringify(asked.outline)],
      answer: z.object({ slides: z.array(slide).min(1).max(30) }),
      longest: 16_000,
    })
    return reply({ title: undefined, outline: undefined, slides: written.slides, text: undefined })
  }
  // The two branches above have returned, so TypeScript knows that this is the chat shape.
  const { deck, messages } = asked
  // The deck becomes one text, its slides numbered from 1 and parted by blank lines, then cut at
  // 60,000 characters. The cut takes from the end, so a long deck loses its last slides first: 300
  // slides of 5000 characters would come to 1.5 million. The messages follow as inputs of their
  // own in the order sent.
  const answer = await askModel(host, {
    ...common,
    task: `Help somebody with their presentation. Answer their last message briefly. Where they want slides, write these, too.\n${rules}`,
    input: [
      deck
        .map((each, i) => `Slide ${i + 1}: ${each}`)
        .join('\n\n')
        .slice(0, 60_000),
      ...messages.map(({ isOwn, text: said }) => `${isOwn ? 'They' : 'You'}: ${said}`),
    ],
    answer: z.object({ text: z.string().max(5000), slides: z.array(slide).max(12).optional() }),
    longest: 8000,
  })
  return reply({ title: undefined, outline: undefined, slides: answer.slides, text: answer.text })
}
