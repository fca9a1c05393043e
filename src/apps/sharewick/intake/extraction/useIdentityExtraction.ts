import { useState } from 'react'
import { useStoppableWork } from '#core/ai/useStoppableWork.ts'
import { BackendError } from '#core/data/errors.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { toast } from '#core/ui/toast.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { type ExtractionResult, readExtractionResult } from './extractionResult.ts'
import { readPastedResult } from './pastedResult.ts'
import { mostBytes, toBase64, typeOf } from './readFile.ts'

/** The files that can be read: documents and pictures of them. */
const ACCEPT = '.pdf,.png,.jpg,.jpeg,.webp'

type Request = BodyOf<'sharewick-extract-identity'>

/** Reads company, round, grant and holder out of a document. A failure has told the user already. */
export function useIdentityExtraction() {
  const { companyId } = useEquity()
  const { beginWork } = useStoppableWork()
  const [running, setRunning] = useState(0)

  const extract = async (body: () => Request | Promise<Request>, pasted?: string) => {
    const signal = beginWork()
    setRunning((count) => count + 1)
    try {
      const result = readExtractionResult(
        await callFunction('sharewick-extract-identity', await body(), signal),
      )
      if (result.error) throw new Error(result.error)
      return result
    } catch (error) {
      if (signal.aborted) return undefined
      const isAiMissing = error instanceof BackendError && error.kind === 'model_unavailable'
      const found = isAiMissing && pasted ? readPastedResult(pasted) : undefined
      if (found) return found
      const message = (error instanceof Error && error.message) || 'Extraction failed'
      if (isAiMissing && pasted) {
        toast.error(message, {
          description: 'Until then, name each value on a line of its own, as in "Name: Ada Lind".',
        })
      } else toast.error(message)
    } finally {
      setRunning((count) => count - 1)
    }
  }

  const fromFile = async (file: File, mode?: 'roster'): Promise<ExtractionResult | undefined> => {
    if (file.size > mostBytes) {
      toast.error(`${file.name} is larger than 10 MB.`)
      return
    }
    return extract(async () => ({
      companyId,
      fileBase64: await toBase64(file),
      mimeType: typeOf(file),
      fileName: file.name,
      mode,
    }))
  }

  const fromText = async (text: string, mode?: 'roster'): Promise<ExtractionResult | undefined> => {
    if (!text.trim()) {
      toast.error('Paste something first.')
      return
    }
    return extract(() => ({ companyId, text: text.trim(), mode }), mode ? undefined : text)
  }

  return {
    isExtracting: running > 0,
    extractFromFile: (file: File) => fromFile(file),
    extractRosterFromFile: (file: File) => fromFile(file, 'roster'),
    extractFromText: (text: string) => fromText(text),
    extractRosterFromText: (text: string) => fromText(text, 'roster'),
    ACCEPT,
  }
}
