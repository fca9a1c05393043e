import type { Day } from '#lib/day.ts'
import { slugOf } from '#lib/slug.ts'
import { importTag } from '../../documentTypes.ts'
import {
  type ClassificationRule,
  classificationRules,
  readableName,
  textRules,
} from './classificationRules.ts'
import { cleanDocumentTitle } from './fileNames.ts'
import { readDatesFromName } from './readDatesFromName.ts'

export interface DocumentClassification {
  category: string
  docType: string
  status: 'draft' | 'executed'
  title: string
  tags: string[]
  executedDate?: Day
  expiryDate?: Day
  confidence: 'high' | 'medium' | 'low'
  /** Why, in the order in which it was found. */
  reasons: string[]
  /** People and companies that the title may name. */
  nameCandidates: string[]
}

interface FileNames {
  fileName: string
  /** With "/" between folder names. */
  relativePath: string
  companyName: string
}

interface Match {
  rule?: ClassificationRule
  confidence: DocumentClassification['confidence']
  reasons: string[]
}

const unknownType = 'Document'

const tagsOf = (docType: string, tags: readonly string[] = []) => [
  ...new Set([importTag, slugOf(docType), ...tags].filter(Boolean)),
]

const firstMatch = (name: string, rules: readonly ClassificationRule[] = classificationRules) =>
  name ? rules.find(({ re }) => re.test(name)) : undefined

const strongRules = classificationRules.filter(({ weak }) => !weak)

function matchRule(name: string, folders: readonly string[]): Match {
  const folderText = readableName(folders.join(' '))
  const byName = firstMatch(name)
  const byFolder =
    !byName || byName.weak
      ? (firstMatch(folderText, strongRules) ?? firstMatch(folderText))
      : undefined

  if (byFolder && (!byName || !byFolder.weak)) {
    const reason = `Folder “${folders.at(-1)}” matched “${byFolder.docType}”`
    return { rule: byFolder, confidence: 'medium', reasons: [reason] }
  }
  if (!byName) {
    return { confidence: 'low', reasons: ['No filename or folder match — needs review'] }
  }
  const reasons = [`Filename matched “${byName.docType}”`]
  const agrees = folderText !== '' && byName.re.test(folderText)
  if (agrees) reasons.push('Folder name agrees')
  return { rule: byName, confidence: agrees || !byName.weak ? 'high' : 'medium', reasons }
}

/** Files join words with "_", so that it ends a word here. */
const hasWord = (name: string, words: string) =>
  new RegExp(`(?<![a-z0-9])(?:${words})(?![a-z0-9])`, 'i').test(name)

const executedFamilies = ['official', 'identity', 'governance', 'instrument', 'compliance']

function statusOf(fileName: string, rule: ClassificationRule | undefined) {
  if (/(?:standard|template)(?![a-z0-9])/i.test(fileName)) {
    return { status: 'draft', reason: 'Looks like a template — set to Draft' } as const
  }
  if (hasWord(fileName, 'signed|fully executed|executed|certified')) {
    return { status: 'executed', reason: 'Signed/certified marker in the name' } as const
  }
  if (hasWord(fileName, 'draft|redlined?|unsigned|unexecuted')) {
    return { status: 'draft', reason: 'Draft marker in the name' } as const
  }
  return { status: rule && executedFamilies.includes(rule.family) ? 'executed' : 'draft' } as const
}

/** Words about the copy, not about whose it is. */
const noise =
  /\b(?:(?:fully )?executed|signed|certified|final|draft|copy|clean|redlined?|scan(?:ned)?|v ?\d+|version \d+|exp(?:iry|ires?)?|valid (?:until|through|to)|dated|issued|\d{1,2}(?=\D{3,9}\d{2,4}\b)|\d{4}|\d{1,2}(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)\d{2,4}|january|february|march|april|june|july|august|september|october|november|december|of|for|to|with|by|and|the|re)\b/gi

function namesIn(title: string, rule: ClassificationRule | undefined): string[] {
  const type = rule && new RegExp(rule.re.source, 'gi')
  const names = title
    .split(/\s[-–—]+\s|[–—:;,()[\]]|\s(?:for|between|with|by|from|and|&|to)\s/i)
    .map((part) => {
      const words = part.replace(/[^\p{L}\p{N}'’.&]+/gu, ' ')
      const rest = (type ? words.replace(type, ' ') : words).replace(noise, ' ')
      return rest.replace(/\s+/g, ' ').trim()
    })
  return [...new Set(names)].filter(
    (name) => /\p{L}{2}/u.test(name) && name.toLowerCase() !== rule?.docType.toLowerCase(),
  )
}

/** What a file is, by its name and the folders that it lies in. */
export function classifyDocumentFile({
  fileName,
  relativePath,
  companyName,
}: FileNames): DocumentClassification {
  const folders = relativePath.split('/').slice(0, -1)
  const cleanTitle = cleanDocumentTitle(fileName, companyName)
  const { rule, confidence, reasons } = matchRule(
    readableName(cleanTitle) || readableName(fileName),
    folders,
  )
  const dates = readDatesFromName(fileName, rule?.family)
  const { status, reason } = statusOf(fileName, rule)
  const docType = rule?.docType ?? unknownType
  const title = cleanTitle.length >= 3 ? cleanTitle : (rule?.docType ?? folders.at(-1) ?? fileName)
  return {
    category: rule?.category ?? 'other',
    docType,
    status,
    title,
    tags: tagsOf(docType, rule?.tags),
    executedDate: dates.executedDate,
    expiryDate: dates.expiryDate,
    confidence,
    reasons: [...reasons, ...dates.reasons, ...(reason ? [reason] : [])],
    nameCandidates: namesIn(title, rule),
  }
}

const ruleOfType = (docType: string) => classificationRules.find((rule) => rule.docType === docType)

/** A better classification where the document's own text gives one; else the same object. */
export function refineClassificationWithText<
  Known extends Pick<
    DocumentClassification,
    'category' | 'docType' | 'tags' | 'confidence' | 'reasons'
  >,
>(known: Known, text: string): Known {
  if (known.confidence === 'high' || !text) return known
  const start = text.slice(0, 6000).toLowerCase().replace(/\s+/g, ' ')
  for (const { re, ruleDocType } of textRules) {
    const rule = re.test(start) ? ruleOfType(ruleDocType) : undefined
    if (!rule) continue
    if (rule.docType === known.docType) {
      const reasons = [...known.reasons, 'Document text confirms the type']
      return { ...known, confidence: 'high', reasons }
    }
    return {
      ...known,
      category: rule.category,
      docType: rule.docType,
      tags: tagsOf(rule.docType, rule.tags),
      confidence: 'medium',
      reasons: [...known.reasons, `Document text matched “${rule.docType}”`],
    }
  }
  return known
}
