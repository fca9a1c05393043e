/*
 * Draws an answer in one of three forms: claims with quotes, passages found by words, or the
 * example of the sample practice. The form is told by the property that the answer has, as there
 * is no field that names it. Claims and passages both end in `SourceLink`, which opens the record.
 */
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import type { Exchange, Found, Researched } from './ask.ts'
import { NotVerified } from './NotVerified.tsx'
import { SourceLink } from './SourceLink.tsx'

/** An answer in whichever form it came, each with where it is from. */
export function ResearchAnswer({ answer }: Pick<Exchange, 'answer'>) {
  if ('claims' in answer) return <Claims answer={answer} />
  if ('found' in answer) return <Passages answer={answer} />
  return (
    <>
      <p className="text-muted-foreground text-xs">
        An example of the sample practice, which may not fit your question. In your own practice,
        answers come from your own sources.
      </p>
      <AnswerText text={answer.content} />
      <ol className="mt-4 flex flex-col gap-2">
        {answer.citations.map(({ title, source, relevance }) => (
          <li
            key={title}
            className="flex items-center gap-3 rounded-md border bg-card px-3 py-2 text-xs"
          >
            <span className="min-w-0 flex-1">
              <span className="block font-medium">{title}</span>
              <span className="text-muted-foreground">{source}</span>
            </span>
            <Badge tone="primary">{relevance}</Badge>
          </li>
        ))}
      </ol>
    </>
  )
}

/**
 * The model's answer, claim by claim. Unverified decisions come last and apart, and they show even
 * if there are no claims.
 */
function Claims({ answer: { claims, unverified, sources } }: { answer: Researched }) {
  return (
    <div className="flex flex-col gap-4">
      {claims.length === 0 && (
        <p>
          Neither your sources nor the matter’s papers answer this. Add a decision under
          “Precedents”, or choose the matter that it is about.
        </p>
      )}
      {claims.map(({ text, sources: named }) => (
        <div key={text} className="flex flex-col gap-2">
          <p>{text}</p>
          {named.map(({ id, quote }) => {
            // A claim names its sources by id, and title and record are looked up in the answer's
            // own list. If a claim names `s3` and the list has only `s1` and `s2`, that quote is
            // left out while the claim's text stays.
            const source = sources.find((each) => each.id === id)
            return source && <SourceLink key={`${id} ${quote}`} source={source} quote={quote} />
          })}
        </div>
      ))}
      <NotVerified decisions={unverified} />
    </div>
  )
}

/**
 * Here the quote is part of the source itself, so nothing is looked up. Records serve as keys, so
 * each should come once.
 */
const Passages = ({ answer: { found } }: { answer: Found }) => (
  <div className="flex flex-col gap-2">
    <p>
      {found.length > 0
        ? 'No AI model is set up, so these are the passages that fit your words best.'
        : 'Nothing in your sources has these words.'}
    </p>
    {found.map((source) => (
      <SourceLink key={source.record} source={source} quote={source.quote} />
    ))}
  </div>
)
