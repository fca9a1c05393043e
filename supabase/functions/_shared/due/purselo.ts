/*
 * The morning's work is done by one SQL function; this takes the workspace from the payload and
 * calls it.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { DueHandlers } from './handlers.ts'

export const purseloHandlers: DueHandlers = {
  'purselo-morning': async (payload, host) => {
    const p_workspace_id = readText(readObject(payload).workspace_id, '')
    dataOf(await asService(host).rpc('purselo_morning', { p_workspace_id }))
  },
}
