import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { readEntry, removeEntries, writeEntry } from '#core/outside/visitStorage.ts'
import type { FormContent, FormQuestion } from '#lib/forms/form.ts'
import type { PlayerWords } from '#lib/forms/playerWords.ts'
import { readObject, readText } from '#lib/read.ts'
import type { PickedLanguage } from './LanguagePicker.tsx'
import type { Pass } from './usePlayer.ts'

/** A form as the server gives it to visitors. */
export interface OpenForm {
  version: string
  form: FormContent
  languages: PickedLanguage[]
  translations: Record<string, Record<string, string>>
  words: Record<string, PlayerWords>
}

/** What this window keeps of a visit: whoever has begun goes on after a reload, with the questions that they were given. */
export interface Visit {
  /** Known to this window alone, and under it everything is saved. */
  secret: string
  version?: string
  pass?: Pass
  language?: string
  step: number
  fileNames: Record<string, string>
}

const held = new Map<string, Promise<boolean>>()

/**
 * Whether this window alone has a visit. A copied tab brings what the first one kept, and whoever answered there would be
 * thanked for an answer that the server takes as the first one's.
 */
function isOurs(secret: string): Promise<boolean> {
  const asked = held.get(secret)
  if (asked || !navigator.locks) return asked ?? Promise.resolve(true)
  const answer = new Promise<boolean>((resolve) => {
    // A page that is loaded anew lets go of it a moment later.
    const signal = AbortSignal.timeout(1500)
    const hold = () => {
      resolve(true)
      return new Promise(() => {})
    }
    navigator.locks.request(`form visit ${secret}`, { signal }, hold).catch(() => resolve(false))
  })
  held.set(secret, answer)
  return answer
}

export async function readVisit(slug: string): Promise<Visit> {
  const stored = readObject(readEntry(slug, 'visit')) as Partial<Visit>
  if (stored.secret && (await isOurs(stored.secret))) {
    return { step: 0, fileNames: {}, ...stored, secret: stored.secret }
  }
  removeEntries(slug, '')
  const visit = {
    secret: crypto.randomUUID() + crypto.randomUUID(),
    step: 0,
    fileNames: {},
  }
  writeEntry(slug, 'visit', visit)
  void isOurs(visit.secret)
  return visit
}

export const keepVisit = (slug: string, visit: Visit): void => writeEntry(slug, 'visit', visit)

/** A step on its way to the server. */
export interface SentStep {
  slug: string
  version: string
  visit: string
  step: number
  isFinal: boolean
  answers: Readonly<Record<string, unknown>>
  others: Readonly<Record<string, string>>
  language: string
}

export const sendStep = (step: SentStep): Promise<{ isSent: boolean }> =>
  callOutside('inquira-form', { body: step })

/** What the server won't take later either. */
export const isRefusal = (error: unknown): error is PortalHttpError =>
  error instanceof PortalHttpError && error.status < 500 && error.status !== 429

/** Sends a file to the place that the server names for it, and gives what the answer holds of it. */
export async function sendFile(
  { slug, version, secret: visit }: { slug: string; version: string; secret: string },
  question: FormQuestion,
  file: File,
): Promise<string> {
  const place = await callOutside<{ id: string; uploadUrl: string; contentType: string }>(
    'inquira-form',
    {
      body: {
        slug,
        version,
        visit,
        question: question.id,
        file: { name: file.name, size: file.size },
      },
    },
  )
  const response = await fetch(place.uploadUrl, {
    method: 'PUT',
    headers: { 'content-type': place.contentType },
    body: file,
  }).catch(() => undefined)
  if (!response?.ok) {
    throw new Error('The file did not arrive. Check your connection and try again.')
  }
  return readText(place.id, '')
}
