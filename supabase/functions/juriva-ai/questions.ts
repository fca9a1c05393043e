import { z } from 'zod'

const ground =
  'You help lawyers. Go by the material alone. Never name a decision, statute or quotation that does not stand there.'

/** What the AI tools do with a text. Each answers in Markdown. */
export const tools = {
  draft_clause: `Draft a contract clause as it is described. ${ground} Leave what isn’t known as a name in double braces.`,
  draft_letter: `Draft a lawyer’s letter as it is described: courteous, exact, short. ${ground}`,
  summarize: `Summarize this for a lawyer who has two minutes: what it is, who is bound to what, which dates matter. ${ground}`,
  review_risks: `Review this for the client who would sign it: the risks by their weight, each with the words that it is about and a better wording. ${ground}`,
  plain_language: `Say this in plain words for a client who is no lawyer, without leaving out a duty or a date. ${ground}`,
  timeline: `List what happened and what is due, by date, each with the passage that says so. ${ground}`,
} as const

export const toolNames = Object.keys(tools) as (keyof typeof tools)[]

export const research = {
  task: `Answer a legal question from the sources below, each of which has an id. ${ground} Split the answer into claims of one to three sentences. Each claim names the sources that carry it, each with a short passage copied from it word by word. What you know from elsewhere does not belong among the claims: name such decisions and statutes under "unverified", so that somebody can look them up. Where the sources don’t answer the question, give no claims. Use the language of the question.`,
  answer: z.object({
    claims: z.array(
      z.object({
        text: z.string(),
        sources: z.array(z.object({ id: z.string(), quote: z.string() })),
      }),
    ),
    unverified: z.array(
      z.object({
        name: z.string(),
        why: z.string().describe('What it may say about the question'),
      }),
    ),
  }),
}

export const compliance = {
  task: `Check a document for each requirement below. ${ground} "compliant": it is met; copy the passage that shows it word by word into "quote". "warning": it is there but weak or unclear; quote the passage. "non-compliant": nothing in the document meets it; quote what contradicts it, or nothing. Say under "details" what you found in one or two sentences, and under "remediation" what to change where it isn’t compliant.`,
  answer: z.object({
    findings: z.array(
      z.object({
        number: z.int().describe('The number of the requirement'),
        status: z.enum(['compliant', 'warning', 'non-compliant']),
        details: z.string(),
        quote: z.string().nullish(),
        remediation: z.string().nullish(),
      }),
    ),
  }),
}
