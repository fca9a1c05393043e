/*
 * Puts the stored names of actions into words, and finds the names again from a text that someone
 * searches for. Both ways read the same table, so an action that is missing there is still shown,
 * but a search does not find it.
 */
import { matchesSearch } from '../text.ts'

/** What happened to an agreement, in words for its certificate and for people. */
const auditActions: Record<string, string> = {
  created: 'Created',
  sent: 'Sent',
  delivered: 'Link mailed',
  opened: 'Opened',
  viewed: 'Viewed',
  consented: 'Agreed to sign electronically',
  field_filled: 'Field filled',
  signed: 'Signed',
  signed_in_person: 'Signed in person',
  declined: 'Declined',
  voided: 'Withdrawn by the sender',
  downloaded: 'Downloaded',
  forwarded: 'Forwarded',
  signer_added: 'Signer added',
  signer_changed: 'Signer changed',
  signer_removed: 'Signer removed',
  handed_over: 'Given to a colleague',
  link_copied: 'Link handed over',
  delegated: 'Handed to whoever stands in',
  delegation_ended: 'Back from whoever stood in',
  reminder_sent: 'Reminder mailed',
  expired: 'Expired',
  extended: 'Time to sign changed',
  sealed_again: 'Signed file made again',
  completed: 'Completed',
  completed_in_person: 'Completed in person',
}

/**
 * An action without an entry is shown under its raw name, so the label is not left empty.
 */
export const auditActionLabel = (action: string): string => auditActions[action] ?? action

/** The actions whose words hold a text. */
export const auditActionsLike = (text: string): string[] =>
  Object.keys(auditActions).filter((action) => matchesSearch(text, [auditActions[action]]))
