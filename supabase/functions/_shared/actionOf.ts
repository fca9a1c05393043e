import { Refusal } from './reply.ts'

/** The operation that a call names in its address, as in "dealwright-outlook-auth?action=exchange". */
export function actionOf<Name extends string>(request: Request, names: readonly Name[]): Name {
  const asked = new URL(request.url).searchParams.get('action')
  const found = names.find((name) => name === asked)
  if (!found) throw new Refusal(400, 'invalid_request', 'This action is not known.')
  return found
}
