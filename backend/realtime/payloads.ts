import { z } from 'zod'

/** What the client library sends with each event. */
export const Join = z.object({
  access_token: z.string().optional(),
  config: z.object({
    private: z.boolean().default(false),
    broadcast: z
      .object({ self: z.boolean().default(false), ack: z.boolean().default(false) })
      .default({ self: false, ack: false }),
    presence: z
      .object({ key: z.string().default(''), enabled: z.boolean().default(false) })
      .default({ key: '', enabled: false }),
    postgres_changes: z
      .array(
        z.object({
          event: z.enum(['*', 'INSERT', 'UPDATE', 'DELETE']),
          schema: z.string(),
          table: z.string().optional(),
          filter: z.string().optional(),
          select: z.array(z.string()).optional(),
        }),
      )
      .default([]),
    postgres_changes_options: z.object({ wait: z.boolean().default(false) }).optional(),
  }),
})
export type JoinConfig = z.infer<typeof Join>['config']
/** A subscription to changes of rows. */
export type Wish = JoinConfig['postgres_changes'][number]

export const NewToken = z.object({ access_token: z.string() })

export const Presented = z.object({
  event: z.enum(['track', 'untrack']),
  payload: z.record(z.string(), z.unknown()).default({}),
})

export const Sent = z.object({
  event: z.string(),
  encoding: z.number(),
  content: z.instanceof(Uint8Array),
})
