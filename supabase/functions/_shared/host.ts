import type { Mail } from './mail/mail.ts'
import { Refusal } from './reply.ts'

/** What a function is given by the host that runs it: the embedded backend or the hosted runtime. */
export interface FunctionHost {
  /** A setting by name. SUPABASE_URL, SUPABASE_ANON_KEY and SUPABASE_SERVICE_ROLE_KEY always exist. */
  env(name: string): string | undefined
  /** Reaches the backend and the services that the settings name; see `outgoingFetch` for other addresses. */
  fetch: typeof fetch
  /** Sends a message and gives true; false when no mail server is set up, so that nobody waits for it. */
  sendMail(mail: Mail): Promise<boolean>
  /** Finishes work that the answer must not wait for. A failure is only logged. */
  finishLater(work: Promise<unknown>): void
  /** A hosted project ends each call after two seconds of processor time: what is long goes on in the next one. */
  isBrief?: true
}

/**
 * `supabase/functions/<name>/index.ts` exports one of these as its default, and the host serves it
 * under `/functions/v1/<name>`. A thrown `Refusal` becomes its answer. The schema of what it takes is its export
 * `body`, and it answers by `reply`: from there, `callFunction` knows the types of both.
 */
export interface FunctionHandler {
  (request: Request, host: FunctionHost): Promise<Response>
  /**
   * Set by `openToOutsiders`: both hosts let calls through that carry no key, or a token of the
   * function's own.
   */
  forOutsiders?: true
}

/** What whoever runs the backend sets for its functions, beside what each host brings along. */
export const settings = {
  PAGE_URL: 'the address of the page, to which links in letters lead',
  SMTP_HOST:
    'the mail server; functions of a hosted project reach it on ports 465 and 2525, not on 25 and 587',
  MAIL_FROM: 'who letters come from',
  STORAGE_URL: 'the S3-compatible store for files, with its bucket',
  STORAGE_KEY_ID: 'the key of that store',
  STORAGE_SECRET: 'the secret of that key',
} as const

/** A setting that a function can't do without. Its refusal names the others that are missing, too. */
export function requiredEnv(host: Pick<FunctionHost, 'env'>, name: string): string {
  const value = host.env(name)
  if (value) return value
  const purpose = (settings as Record<string, string>)[name]
  const others = Object.keys(settings).filter((other) => other !== name && !host.env(other))
  throw new Refusal(
    503,
    'not_set_up',
    `This backend lacks the setting ${name}${purpose ? ` (${purpose})` : ''}. Whoever runs it can set it.` +
      (others.length > 0 ? ` Not set either: ${others.join(', ')}.` : ''),
  )
}
