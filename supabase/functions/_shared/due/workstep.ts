/*
 * Maps due work for tasks to its handlers. Rules and file removal are passed on as they are; the
 * morning round calls a database function for the one workspace named in the payload.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { removeListed } from '../files/removeListed.ts'
import { runTaskRule } from '../tasks/runTaskRule.ts'
import type { DueHandlers } from './handlers.ts'

export const workstepHandlers: DueHandlers = {
  'workstep-rule': runTaskRule,
  'workstep-morning': async (payload, host) => {
    const p_workspace_id = readText(readObject(payload).workspace_id, '')
    dataOf(await asService(host).rpc('workstep_morning', { p_workspace_id }))
  },
  'workstep-remove-files': removeListed,
}
