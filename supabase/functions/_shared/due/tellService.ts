/*
 * Carries one event of an agreement to a connected service. Integration and document are loaded
 * side by side from the ids in the payload, the event picks a sentence, and the message goes out
 * before the integration's own record is updated. A disconnected integration, a missing document
 * or an unknown event ends the work without a message.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { tellIntegration } from '../signing/tellIntegration.ts'

/**
 * These keys decide which events are told at all: a name not found here gives no text, and the
 * handler stops.
 */
const happened: Record<string, (title: string, signer: string) => string> = {
  sent: (title) => `“${title}” was sent to be signed.`,
  signed: (title, signer) => `${signer || 'Someone'} has signed “${title}”.`,
  completed: (title) => `Everyone has signed “${title}”.`,
  declined: (title, signer) => `${signer || 'A signer'} has declined to sign “${title}”.`,
  expired: (title) => `The time to sign “${title}” has run out.`,
}

/** Tells a connected service what happened to an agreement. */
export async function tellService(payload: unknown, host: FunctionHost): Promise<void> {
  const { integration_id, document_id, event, signer } = readObject(payload)
  const db = asService(host)
  const [integration, document] = await Promise.all([
    db
      .from('inkseal_integrations')
      .select()
      .match({ id: integration_id, is_connected: true })
      .maybeSingle(),
    db
      .from('inkseal_documents')
      .select('id, title, status, document_type')
      .eq('id', readText(document_id, ''))
      .maybeSingle(),
  ])
  if (integration.error ?? document.error) throw integration.error ?? document.error
  if (!integration.data || !document.data) return
  const { id, integration_key, config, docs_synced } = integration.data
  const name = readText(event, '')
  const text = happened[name]?.(document.data.title, readText(signer, ''))
  if (!text) return
  const address = readText(readObject(config).url, '')
  await tellIntegration(host, integration_key, address, text, {
    event: `agreement.${name}`,
    agreement: document.data,
  })
  // Comes after the delivery, so a message that throws leaves the time and the count as they were.
  // Only a completed agreement raises the count: from 4 it goes to 5, while "signed" leaves it at
  // 4.
  dataOf(
    await db
      .from('inkseal_integrations')
      .update({
        last_sync_at: new Date().toISOString(),
        docs_synced: docs_synced + (name === 'completed' ? 1 : 0),
      })
      .eq('id', id),
  )
}
