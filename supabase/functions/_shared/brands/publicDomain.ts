import { z } from 'zod'

/** A host name that anybody can look up, such as "example.com": no address, and nothing of one's own network. */
export const publicDomain = z
  .string()
  .trim()
  .toLowerCase()
  .max(253)
  .regex(/^([a-z\d]([a-z\d-]{0,61}[a-z\d])?\.)+[a-z][a-z\d-]*[a-z\d]$/, 'That is no domain.')
  .refine((name) => !/\.(local|localhost|internal|intranet|lan|home|corp|test|onion)$/.test(name), {
    error: 'That is no public domain.',
  })
