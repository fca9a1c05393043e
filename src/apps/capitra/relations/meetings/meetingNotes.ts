/*
 * Declares the register of meeting notes, the kinds a meeting can have and the shape in which a
 * note is held. The sample notes use the keys of the kinds as their type, so both sides must keep
 * the same spelling. MeetingNotes shows this register, and ActionItems works on its records
 * directly.
 */
import { NotebookPen } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { localToday } from '#lib/day.ts'
import { linesField } from '../../parts/listFields.tsx'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'
import type { MeetingNote } from './generateSampleMeetingNotes.ts'

export const meetingKinds = looksOf({
  first_call: { label: 'First call', hue: 'blue' },
  partner_meeting: { label: 'Partner meeting', hue: 'violet' },
  dd_session: { label: 'Diligence session', hue: 'cyan' },
  follow_up: { label: 'Follow-up', hue: 'amber' },
})

/** What was said, and what was promised. The investor's name is known from the round. */
export type HeldNote = Omit<MeetingNote, 'investorName' | 'investorFirm' | 'createdAt'>

/**
 * The action items have no field here, as they are edited in ActionItems, below the opened note.
 * localToday is passed as a function and not called, so the day is not fixed when the module
 * loads.
 */
export const meetingNotes = defineRegister({
  id: 'meeting-note',
  noun: 'note',
  icon: NotebookPen,
  hint: 'Write down after each meeting what was said and what you promised.',
  records: roundEntries<HeldNote>('meeting_note'),
  fields: [
    { key: 'investorId', label: 'Investor', kind: 'choice', required: true },
    { key: 'date', label: 'Day', kind: 'day', required: true, initial: localToday },
    {
      key: 'type',
      label: 'Kind',
      kind: 'choice',
      choices: choicesOf(meetingKinds),
      initial: 'first_call',
    },
    { key: 'tags', label: 'Tags', kind: 'tags' },
    { key: 'summary', label: 'What it was about', kind: 'long', required: true },
    linesField({ key: 'keyTakeaways', label: 'Key takeaways' }),
    linesField({ key: 'objections', label: 'Objections' }),
  ],
})
