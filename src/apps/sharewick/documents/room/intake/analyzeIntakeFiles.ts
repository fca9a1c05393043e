import { MATCH_CONFIDENCE, stakeholderMatcher } from '#lib/compare/matchStakeholder.ts'
import { normalizeEntityName } from '#lib/compare/names.ts'
import { slugOf } from '#lib/slug.ts'
import { classifyDocumentFile, type DocumentClassification } from './classifyDocumentFile.ts'
import { hashFileSha256 } from './hashFileSha256.ts'
import { maxIntakeFileSize, validateIntakeFile } from './validateIntakeFile.ts'

export interface DroppedFile {
  file: File
  /** Inside the dropped folder, with "/" between folder names. */
  relativePath: string
}

export interface IntakeHolder {
  id: string
  name: string
  email: string | null
}

export interface IntakeItem extends Omit<DocumentClassification, 'nameCandidates'> {
  id: string
  file: File
  relativePath: string
  /** The first folder of the path; empty at the top. */
  folder: string
  shareholderSuggestion?: { id: string; name: string; score: number }
  contentHash?: string
  /** Where the same content lies already: in the data room, or earlier in this list. */
  duplicateOf?: { scope: 'vault' | 'batch'; title: string }
  selected: boolean
  validationError?: string
}

export type StoredHashes = ReadonlyMap<string, { id: string; title: string }>

interface IntakeOptions {
  files: readonly DroppedFile[]
  companyName: string
  shareholders: readonly IntakeHolder[]
  existingHashes: StoredHashes
  hashFile?: (file: File) => Promise<string>
  maxFileSize?: number
  /** Told how many files are done. */
  onProgress?: (done: number) => void
}

/** Finds the holder that a paper belongs to, by the names in its title. */
function holderFinder(shareholders: readonly IntakeHolder[]) {
  const match = stakeholderMatcher(shareholders)
  const words = shareholders.map((holder) => ({
    holder,
    words: normalizeEntityName(holder.name).split(' '),
  }))
  return (names: readonly string[]): IntakeItem['shareholderSuggestion'] => {
    let found: IntakeItem['shareholderSuggestion']
    for (const name of names) {
      const { best } = match({ name })
      if (
        best &&
        best.confidence >= MATCH_CONFIDENCE.SUGGEST &&
        best.confidence > (found?.score ?? 0)
      ) {
        found = { id: best.candidate.id, name: best.candidate.name, score: best.confidence }
      }
      if (found) continue
      const given = new Set(normalizeEntityName(name).split(' '))
      const named = words.find(
        (each) => each.words.length > 1 && each.words.every((word) => given.has(word)),
      )
      if (named) found = { id: named.holder.id, name: named.holder.name, score: 0.7 }
    }
    return found
  }
}

/** Sorts a batch of files: what each is, whose it is, and whether it is there already. */
export async function analyzeIntakeFiles({
  files,
  companyName,
  shareholders,
  existingHashes,
  hashFile = hashFileSha256,
  maxFileSize = maxIntakeFileSize,
  onProgress,
}: IntakeOptions): Promise<IntakeItem[]> {
  const findHolder = holderFinder(shareholders)
  const titles = new Map<string, string>()
  const items: IntakeItem[] = []

  for (const [position, { file, relativePath }] of files.entries()) {
    const validationError = validateIntakeFile(file, maxFileSize)
    const { nameCandidates, ...classification } = classifyDocumentFile({
      fileName: file.name,
      relativePath,
      companyName,
    })
    // A file that can't be read can still be filed; it is only not compared.
    const contentHash = validationError ? undefined : await hashFile(file).catch(() => undefined)
    let duplicateOf: IntakeItem['duplicateOf']
    if (contentHash) {
      const stored = existingHashes.get(contentHash)
      const earlier = titles.get(contentHash)
      if (stored) duplicateOf = { scope: 'vault', title: stored.title }
      else if (earlier !== undefined) duplicateOf = { scope: 'batch', title: earlier }
      else titles.set(contentHash, classification.title)
    }
    items.push({
      ...classification,
      id: `import-${position}-${slugOf(file.name) || 'file'}`,
      file,
      relativePath,
      folder: relativePath.includes('/') ? relativePath.slice(0, relativePath.indexOf('/')) : '',
      shareholderSuggestion: findHolder(nameCandidates),
      contentHash,
      duplicateOf,
      selected: !validationError && !duplicateOf,
      validationError,
    })
    onProgress?.(position + 1)
  }
  return items
}
