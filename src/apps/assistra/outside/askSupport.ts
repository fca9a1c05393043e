/*
 * Describes what the support endpoint returns and wraps the calls to it. Each call sends the token
 * with an optional wish, and a failure can be put into words with reasonOf.
 */
import type { BodyOf } from '#core/data/functions.ts'
import { callOutside } from '#core/outside/callOutside.ts'
import type { RichDocument } from '#lib/richText/document.ts'

export interface DeskPage {
  kind: 'desk'
  company: string
  articles: {
    id: string
    title: string
    excerpt: string | null
    category: string | null
    /**
     * Searched by the desk's list but never displayed there.
     */
    words: string | null
  }[]
}

export interface TicketPage {
  kind: 'ticket'
  company: string
  subject: string
  number: number
  status: string
  messages: { id: string; body: string; name: string | null; is_own: boolean; at: string }[]
}

export interface SurveyPage {
  kind: 'survey'
  company: string
  subject: string
  rating: number | null
}

/**
 * The kind field tells the three apart, and checking it narrows the type.
 */
export type SupportPage = DeskPage | TicketPage | SurveyPage

export interface ReadArticle {
  id: string
  title: string
  document: RichDocument | null
  content: string | null
}

type Wish = Omit<BodyOf<'assistra-outside'>, 'token'>

/**
 * Without a wish the body holds just the token, which is how a page is first loaded.
 */
export const askSupport = (token: string, wish: Wish = {}) =>
  callOutside<{ page: SupportPage }>('assistra-outside', { body: { token, ...wish } })

/**
 * Simply opening an article sends isHelpful as false, and the reader's thanks repeat the call with
 * true.
 */
export const readArticle = async (token: string, id: string, isHelpful = false) =>
  (
    await callOutside<{ article: ReadArticle }>('assistra-outside', {
      body: { token, article: { id, isHelpful } },
    })
  ).article

export const reasonOf = (error: unknown): string =>
  error instanceof Error ? error.message : 'Check your connection and try again.'
