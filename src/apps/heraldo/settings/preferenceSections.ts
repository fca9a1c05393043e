/*
 * Describes the sections of the preferences page and reads them from stored JSON. `readSections`
 * tells a page that was never built from one that was emptied: anything but a list gives
 * `usualSections`, while an empty list stays empty. Within a list it repairs what it can and drops
 * what isn't an object.
 */
import { isObject, readFilled, readList, readOneOf, readText } from '#lib/read.ts'

/**
 * `PreferenceSection` takes its types from this list, and `readSections` checks stored ones
 * against it; an unknown type is read as “custom”.
 */
export const sectionTypes = ['frequency', 'topics', 'channels', 'custom'] as const

export interface PreferenceSection {
  id: string
  type: (typeof sectionTypes)[number]
  label: string
  description: string
  options: string[]
}

/**
 * Handed out as this very array, not as a copy, so callers must build new lists instead of
 * changing it.
 */
export const usualSections: PreferenceSection[] = [
  {
    id: 'freq',
    type: 'frequency',
    label: 'Email Frequency',
    description: 'How often would you like to hear from us?',
    options: ['Daily digest', 'Weekly summary', 'Monthly newsletter', 'Important updates only'],
  },
  {
    id: 'topics',
    type: 'topics',
    label: 'Topics of Interest',
    description: 'Select the topics you care about.',
    options: [
      'Product updates',
      'Tips & tutorials',
      'Industry news',
      'Promotions & offers',
      'Events & webinars',
    ],
  },
  {
    id: 'channels',
    type: 'channels',
    label: 'Communication Channels',
    description: "Choose how you'd like to receive updates.",
    options: ['Email', 'SMS', 'Push notifications'],
  },
]

/** The sections of a stored page; the usual ones where none was built. */
export const readSections = (stored: unknown): PreferenceSection[] =>
  Array.isArray(stored)
    ? readList(stored)
        .filter(isObject)
        .map(({ id, type, label, description, options }, place) => ({
          id: readText(id, `section-${place}`),
          type: readOneOf(type, sectionTypes, 'custom'),
          label: readText(label, ''),
          description: readText(description, ''),
          options: readList(options).flatMap((option) => readFilled(option) ?? []),
        }))
    : usualSections
