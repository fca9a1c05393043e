/*
 * Sends requests to the patternly-ai function, with a signal that can abort them, and turns a
 * model's Markdown into blocks, or into an empty list where the parsed document has no content.
 */
import { type AnswerOf, type BodyOf, callFunction } from '#core/data/functions.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'

type Asked = BodyOf<'patternly-ai'>
type Answer = AnswerOf<'patternly-ai'>

export const askAi = (asked: Asked, signal: AbortSignal): Promise<Answer> =>
  callFunction('patternly-ai', asked, signal)

/** What a model wrote, as the blocks of a section. */
export const draftedContent = (markdown: string): RichNode[] => fromMarkdown(markdown).content ?? []
