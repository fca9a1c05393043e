import { callFunction } from '#core/data/functions.ts'
import { readDocumentDay } from '#lib/extraction/readDocumentDay.ts'
import { coerceExtractedValue } from '#lib/extraction/unifiedExtractionSchema.ts'
import type { Confidence, FieldSource } from '#lib/notes/extractionBlocks.ts'
import { type JsonObject, readFilled, readList, readObject } from '#lib/read.ts'
import { documentBody } from '../extraction/readFile.ts'

type Value = string | number | null
interface Quoted {
  source_snippet?: string | null
  source_page?: number | null
}

/** What a document says about a company, its shares and who holds them. */
export interface CompanyExtraction {
  company?: {
    name?: Value
    description?: Value
    authorized_shares?: Value
    jurisdiction?: Value
    incorporation_date?: Value
    par_value?: Value
  }
  share_classes?: (Quoted & {
    name?: Value
    class_type?: Value
    authorized_shares?: Value
    price_per_share?: Value
    votes_per_share?: Value
    liquidation_preference?: Value
  })[]
  founders?: (Quoted & { name?: Value; email?: Value; type?: Value; shares?: Value })[]
  field_sources?: Record<string, FieldSource>
  field_confidence?: Record<string, Confidence>
}

const number = (value: unknown) => coerceExtractedValue('number', value) as number | null

/** Forms can trust what comes out of here: numbers are numbers, and days are days. */
export function readCompanyExtraction(answer: JsonObject): CompanyExtraction {
  const company = readObject(answer.company)
  return {
    company: {
      ...company,
      authorized_shares: number(company.authorized_shares),
      incorporation_date: readDocumentDay(readFilled(company.incorporation_date) ?? '') ?? null,
      par_value: number(company.par_value),
    },
    share_classes: readList(answer.share_classes).map((entry) => {
      const shareClass = readObject(entry)
      return { ...shareClass, authorized_shares: number(shareClass.authorized_shares) }
    }),
    founders: readList(answer.founders).map((entry) => {
      const founder = readObject(entry)
      return { ...founder, shares: number(founder.shares) }
    }),
    field_sources: readObject(answer.field_sources) as CompanyExtraction['field_sources'],
    field_confidence: readObject(answer.field_confidence) as CompanyExtraction['field_confidence'],
  }
}

/** Has one of a company's papers read, which counts in the workspace that the company is to stand in. */
export async function extractCompany(
  file: File,
  workspaceId: string,
  signal: AbortSignal,
): Promise<CompanyExtraction> {
  const { shape, ...body } = await documentBody(file)
  const asked = {
    workspaceId,
    ...(shape === 'file' ? body : { text: 'text' in body ? body.text : '' }),
  }
  const answer = readObject(await callFunction('sharewick-extract-company', asked, signal))
  const error = readFilled(answer.error)
  if (error) throw new Error(error)
  if (Object.keys(answer).length === 0) throw new Error('Could not extract data')
  return readCompanyExtraction(answer)
}
