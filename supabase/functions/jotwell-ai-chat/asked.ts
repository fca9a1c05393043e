import { z } from 'zod'

const image = z.object({
  kind: z.literal('image'),
  name: z.string().max(300),
  format: z.enum(['png', 'jpeg', 'gif', 'webp']),
  /** Four megabytes, as Base64 writes them. */
  base64: z.base64().max(5_600_000),
})
const pdf = z.object({
  kind: z.literal('pdf'),
  name: z.string().max(300),
  text: z.string().max(100_000),
  pageCount: z.number().int().min(0),
  totalPages: z.number().int().min(0),
  truncated: z.boolean(),
})

/** What the page sends. It chooses the ids, so that it knows them even when it stops the answer. */
export const body = z.object({
  conversationId: z.uuid(),
  questionId: z.uuid(),
  answerId: z.uuid(),
  workspaceId: z.uuid(),
  scope: z.enum(['page', 'workspace']),
  /** The page that is open beside the chat. */
  pageId: z.uuid().nullish(),
  /** What is marked on it. */
  selection: z.string().max(20_000).default(''),
  text: z.string().trim().min(1).max(50_000),
  model: z.string().max(200).nullish(),
  personaId: z.uuid().nullish(),
  attachments: z
    .array(z.discriminatedUnion('kind', [image, pdf]))
    .max(10)
    .default([]),
})

export type AskedMessage = z.infer<typeof body>
export type Attachment = AskedMessage['attachments'][number]
