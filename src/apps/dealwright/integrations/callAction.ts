/*
 * Sends a request to an Outlook or Pipedrive function and turns each kind of failure into a thrown
 * error, so callers get a typed answer or an exception.
 */
import { FunctionsFetchError, FunctionsHttpError } from '@supabase/supabase-js'
import { supabase } from '#core/data/client.ts'
import { dataOf, unreachable } from '#core/data/errors.ts'
import { type AnswerOf, type BodyOf, failureOf } from '#core/data/functions.ts'
import type { EdgeFunctions } from '#lib/functions.generated.ts'

/**
 * Keeps other edge functions out at compile time.
 */
type HubFunction = keyof EdgeFunctions & `dealwright-${'outlook' | 'pipedrive'}-${string}`

/** Calls one of the hub's functions for an operation that its address names. */
export async function callAction<Name extends HubFunction>(
  name: Name,
  action: string,
  body?: BodyOf<Name>,
  query = '',
): Promise<AnswerOf<Name>> {
  // `query` is appended as it stands, so it must bring its own leading `&` and be encoded already.
  // A call with a body is a POST, one without a GET.
  const { data, error } = await supabase.functions.invoke(`${name}?action=${action}${query}`, {
    method: body ? 'POST' : 'GET',
    ...(body && { body: body as Record<string, unknown> }),
  })
  // The function did answer, but with an error status; its response has to be read before there is
  // an error to throw, hence the `await`.
  if (error instanceof FunctionsHttpError) throw await failureOf(error.context as Response)
  if (error instanceof FunctionsFetchError) throw unreachable(error)
  return dataOf({ data, error }) as AnswerOf<Name>
}
