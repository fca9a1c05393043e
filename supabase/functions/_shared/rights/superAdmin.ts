import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { type Caller, caller } from './caller.ts'

/** The super administrator behind a request; anyone else is refused. */
export async function superAdmin(request: Request, host: FunctionHost): Promise<Caller> {
  const person = await caller(request, host)
  if (dataOf(await person.db.rpc('is_super_admin')) === true) return person
  throw new Refusal(403, 'forbidden', 'Only super administrators can do this.')
}
