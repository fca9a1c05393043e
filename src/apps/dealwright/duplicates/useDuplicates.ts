/*
 * Hands the contacts and deals of the CRM to a worker and returns the duplicates it finds. When
 * either list changes, a new worker compares again, and the earlier result stays until the new one
 * arrives.
 */
import { useEffect, useState } from 'react'
import { useCrm } from '../records/crm.ts'
import type { Compared, Duplicates } from './findDuplicates.ts'

/** Compares thousands of names beside the page, which stays smooth. */
export function useDuplicates(): { found: Duplicates | undefined; error: Error | null } {
  const { contacts, deals } = useCrm()
  const [found, setFound] = useState<Duplicates>()
  const [error, setError] = useState<Error | null>(null)
  useEffect(() => {
    const worker = new Worker(new URL('./duplicates.worker.ts', import.meta.url), {
      type: 'module',
    })
    worker.onmessage = ({ data }: MessageEvent<Duplicates>) => setFound(data)
    worker.onerror = () => setError(new Error('The records could not be compared.'))
    // Messages are copied to the worker, so just these fields are sent.
    const compared: Compared = {
      contacts: contacts.map(({ id, name, email, company, phone }) => ({
        id,
        name,
        email,
        company,
        phone,
      })),
      deals: deals.map(({ id, title, companyName, value, pipelineId }) => ({
        id,
        title,
        companyName,
        value,
        pipelineId,
      })),
    }
    worker.postMessage(compared)
    // Ends the old worker so that its late answer can't replace a newer one.
    return () => worker.terminate()
  }, [contacts, deals])
  return { found, error }
}
