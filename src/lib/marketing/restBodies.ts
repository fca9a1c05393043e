/*
 * Describes with zod what the bodies of the REST calls may hold, and normalises them while
 * parsing: texts are trimmed and tags lose their duplicates. Small building blocks make up one
 * schema per kind of body, and restBodies files these under method and path, written as in the
 * endpoint list. A changed path therefore has to change in both places.
 */
import { z } from 'zod'

/**
 * Trimming comes before the length checks, so outer spaces don't count, and a name of spaces alone
 * fails the minimum of 1.
 */
const text = (most = 500) => z.string().trim().max(most)
/**
 * The limit of 100 applies to the list as sent, before duplicates go. Since each tag is trimmed
 * first, "a" and " a" end up as one.
 */
const tags = z
  .array(text(100).min(1))
  .max(100)
  .transform((all) => [...new Set(all)])
const campaign = z.object({
  name: text().min(1),
  subject: text().nullish(),
  preheader: text().nullish(),
  content: z.object({ blocks: z.array(z.record(z.string(), z.json())).max(500) }).optional(),
  audience_id: z.uuid().nullish(),
  segment_id: z.uuid().nullish(),
  tags: tags.optional(),
})
const reader = z.object({
  email: z.email().max(254),
  first_name: text(200).nullish(),
  last_name: text(200).nullish(),
  phone: text(50).nullish(),
  tags: tags.optional(),
  custom_fields: z
    .record(
      z.string().regex(/^[a-z0-9_]+$/),
      z.union([z.string().max(1000), z.number(), z.boolean()]),
    )
    .optional(),
  audience_id: z.uuid().optional(),
})
/**
 * An amount may come as a number or as a decimal string, and both forms stay below 1e12 in size:
 * the string allows twelve digits before the point. The final check wants amount and currency
 * together or neither, and reports a mismatch at currency.
 */
const event = z
  .object({
    event: z
      .string()
      .regex(/^[a-z0-9_]+(\.[a-z0-9_]+)*$/, 'Small letters and digits, parted by dots.')
      .max(100),
    email: z.email().max(254),
    /** Your own id for it: reported again, it counts once. */
    id: text(200).min(1).optional(),
    amount: z
      .union([z.number().gt(-1e12).lt(1e12), z.string().regex(/^-?\d{1,12}(\.\d{1,10})?$/)])
      .optional(),
    currency: z
      .string()
      .regex(/^[A-Za-z]{3}$/)
      .optional(),
    campaign_id: z.uuid().optional(),
    properties: z.record(z.string(), z.json()).optional(),
    occurred_at: z.iso.datetime({ offset: true }).optional(),
  })
  .refine((one) => (one.amount === undefined) === (one.currency === undefined), {
    message: 'An amount needs its currency.',
    path: ['currency'],
  })
/**
 * Without data the parsed message still has an empty object there, so readers of it need no check
 * for undefined.
 */
const message = z.object({
  template: text(100).min(1),
  to: z.email().max(254),
  data: z.record(z.string(), z.union([z.string().max(10_000), z.number()])).default({}),
  /** Your own id for it: asked for again, it is sent once. */
  id: text(200).min(1).optional(),
})

/** What each call can say: for the function that reads it, and for the page that lists it. */
export const restBodies = {
  'POST /v1/campaigns': campaign,
  'PUT /v1/campaigns/:id': campaign.partial(),
  'POST /v1/campaigns/:id/send': z.object({
    scheduled_at: z.iso.datetime({ offset: true }).optional(),
  }),
  'POST /v1/subscribers': reader,
  'POST /v1/events': event,
  'POST /v1/transactional': message,
}
