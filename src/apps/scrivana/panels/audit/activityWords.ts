import { isObject, readText } from '#lib/read.ts'
import { statusOf } from '../../records/documentStatuses.ts'

const words: Record<string, string> = {
  created: 'created the document',
  approval_requested: 'asked for approval',
  approved: 'approved the document',
  rejected: 'asked for changes',
  approval_lapsed: 'changed the approved text',
  signed_by_all: 'Everyone has signed',
  signature_declined: 'A signer declined',
  shared: 'shared a link',
  link_revoked: 'revoked the link',
}

const methods: Record<string, string> = {
  ai_generated: 'created the document with AI',
  imported: 'imported the document',
}

/** What happened, to stand behind the name of who did it. */
export function activityWords(action: string, details: unknown): string {
  const facts = isObject(details) ? details : {}
  const text = (name: string) => readText(facts[name], '')
  if (action === 'status_changed') {
    return `changed the status from ${statusOf(text('from')).label} to ${statusOf(text('to')).label}`
  }
  return (
    (action === 'created' && methods[text('method')]) ||
    words[action] ||
    action.replaceAll('_', ' ')
  )
}
