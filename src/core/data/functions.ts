import { FunctionsFetchError, FunctionsHttpError } from '@supabase/supabase-js'
import type { z } from 'zod'
import type { Database } from '#lib/database.generated.ts'
import type { AskingFunction, EdgeFunctions } from '#lib/functions.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { supabase } from './client.ts'
import { BackendError, dataOf, type FailureKind, unreachable } from './errors.ts'
import { pageSettings } from './pageSettings.ts'

type DatabaseFunctions = Database['public']['Functions']

/** Calls a database function: several changes that belong together, or a question about many rows. */
export async function callDatabase<N extends keyof DatabaseFunctions & string>(
  name: N,
  args: DatabaseFunctions[N]['Args'],
): Promise<DatabaseFunctions[N]['Returns']> {
  return dataOf(await supabase.rpc(name, args as never)) as DatabaseFunctions[N]['Returns']
}

/** What an edge function takes: the schema that it exports as `body`, or nothing. */
export type BodyOf<Name extends keyof EdgeFunctions> = EdgeFunctions[Name] extends {
  body: infer Schema extends z.ZodType
}
  ? z.input<Schema>
  : Record<string, never>

/** What an edge function gives by `reply`. Of several forms, what only some have may be missing. */
export type AnswerOf<Name extends keyof EdgeFunctions> = AnyOf<
  Held<Awaited<ReturnType<EdgeFunctions[Name]['default']>>>
>
type Held<Answer> = Answer extends { readonly holds?: (answer: infer Value) => unknown }
  ? Value
  : never
type AnyOf<Form> = [Form] extends [object]
  ? Pick<Form, keyof Form> & { [Key in Exclude<KeyOf<Form>, keyof Form>]?: ValueOf<Form, Key> }
  : Form
type KeyOf<Form> = Form extends unknown ? keyof Form : never
type ValueOf<Form, Key> = Form extends unknown
  ? Key extends keyof Form
    ? Form[Key]
    : never
  : never

/**
 * Calls an edge function and gives its answer, or throws an error of a known kind. One that asks a model needs the
 * signal that stops it, which `useAiCall` hands over.
 */
export async function callFunction<Name extends keyof EdgeFunctions>(
  name: Name,
  body: BodyOf<Name>,
  ...[signal]: Name extends AskingFunction ? [signal: AbortSignal] : [signal?: AbortSignal]
): Promise<AnswerOf<Name>> {
  const { data, error } = await supabase.functions.invoke(name, {
    body: body as Record<string, unknown>,
    signal,
  })
  if (error instanceof FunctionsHttpError) throw await failureOf(error.context as Response)
  if (error instanceof FunctionsFetchError) throw unreachable(error)
  return dataOf({ data, error }) as AnswerOf<Name>
}

/** Calls an edge function whose answer comes bit by bit, and gives it once it has begun. */
export async function openFunction<Name extends keyof EdgeFunctions>(
  name: Name,
  body: BodyOf<Name>,
  signal: AbortSignal,
): Promise<Response> {
  const { url, anonKey } = pageSettings()
  const { data } = await supabase.auth.getSession()
  const response = await fetch(`${url}/functions/v1/${name}`, {
    method: 'POST',
    headers: {
      apikey: anonKey,
      authorization: `Bearer ${data.session?.access_token ?? anonKey}`,
      'content-type': 'application/json',
    },
    body: JSON.stringify(body),
    signal,
  }).catch((error) => {
    throw signal.aborted ? error : unreachable(error)
  })
  if (!response.ok) throw await failureOf(response)
  return response
}

/** What a function's refusal means. The response itself is the error's cause, and can still be read. */
export async function failureOf(response: Response): Promise<BackendError> {
  const body = readObject(
    await response
      .clone()
      .json()
      .catch(() => undefined),
  )
  const code = readText(body.error, '')
  const message = readText(body.detail, '') || readText(body.message, '') || code
  return new BackendError(
    kindOf(response.status, code),
    message || `The request failed (${response.status}).`,
    { code, cause: response },
  )
}

function kindOf(status: number, code: string): FailureKind {
  if (status === 402 || code === 'spend_cap_exceeded') return 'cap_exceeded'
  if (status === 401 || code === 'unauthorized') return 'unauthorized'
  if (code === 'model_unavailable' || code === 'provider_disabled') return 'model_unavailable'
  if (code === 'service_refused') return 'service_refused'
  if (status === 429 || /throttl/i.test(code)) return 'throttled'
  if (/content[_-]?filter|blocked|safety/i.test(code)) return 'content_filtered'
  if (status === 403 || status === 404) return 'refused'
  if (status === 409) return 'conflict'
  if (status === 400 || status === 422) return 'invalid'
  return status >= 500 ? 'server' : 'unknown'
}
