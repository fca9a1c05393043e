import { sha256 } from '#lib/sha256.ts'
import type { TemplateSection } from './sections.ts'

/** By which a translation knows whether its section still says the same. */
export const sourceMark = ({ title, content }: TemplateSection): Promise<string> =>
  sha256(new TextEncoder().encode(JSON.stringify([title, content])))
