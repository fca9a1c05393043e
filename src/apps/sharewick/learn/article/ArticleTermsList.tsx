import { Link } from 'react-router'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { findGlossaryTerm } from '../catalogue/glossary.ts'
import { learnHome } from '../frame/learnPlace.ts'

interface ArticleTermsListProps {
  slugs: readonly string[]
  accent: string
  accentSoft: string
}

/** The glossary words that an article uses. */
export function ArticleTermsList({ slugs, accent, accentSoft }: ArticleTermsListProps) {
  const terms = slugs
    .flatMap((slug) => findGlossaryTerm(slug) ?? [])
    .sort((a, b) => a.term.localeCompare(b.term))
  if (terms.length === 0) return null
  return (
    <div className="relative border-t pt-3 text-sm">
      <Collapsible title={`Terms in this article (${terms.length})`}>
        <ul className="flex flex-wrap gap-2 pt-1">
          {terms.map(({ slug, term, short }) => (
            <li key={slug}>
              <Link
                to={`${learnHome}/glossary#term-${slug}`}
                title={short}
                style={{ color: accent, background: accentSoft }}
                className="block rounded-full px-2.5 py-0.5 font-medium text-xs hover:underline"
              >
                {term}
              </Link>
            </li>
          ))}
        </ul>
      </Collapsible>
      <Link
        to={`${learnHome}/glossary`}
        className="absolute top-3.5 right-0 py-1 text-muted-foreground text-xs hover:text-foreground"
      >
        Open glossary →
      </Link>
    </div>
  )
}
