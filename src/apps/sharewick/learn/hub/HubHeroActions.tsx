import { ArrowRight, CircleCheck, Clock, Play } from 'lucide-react'
import { Link } from 'react-router'
import { buttonClass } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { LEARN_ARTICLES, type LearnArticleEntry } from '../catalogue/articles.ts'
import { roleAccent } from '../catalogue/roles.ts'
import { learnHome } from '../frame/learnPlace.ts'
import { ProgressRing } from '../frame/ProgressRing.tsx'
import { learnArrowNudge, learnCardSurface } from '../frame/surfaces.ts'
import { scrollToSection } from './scrollToSection.ts'

interface HubHeroActionsProps {
  resumeArticle?: LearnArticleEntry
  /** How much of the resumed article's collection is done. */
  resumeCollProgress: number
  continueTarget?: LearnArticleEntry
  completedCount: number
}

const quietLink = 'py-0.5 text-muted-foreground underline underline-offset-4 hover:text-foreground'

/** The one next step of this reader. */
export function HubHeroActions(props: HubHeroActionsProps) {
  return (
    <div className="flex flex-wrap items-center gap-x-5 gap-y-3">
      <MainAction {...props} />
      <Link to={`${learnHome}/glossary`} className={quietLink}>
        Browse the glossary
      </Link>
    </div>
  )
}

function MainAction(props: HubHeroActionsProps) {
  const { resumeArticle: article, resumeCollProgress, continueTarget, completedCount } = props
  if (article) {
    const accent = roleAccent(article.role)
    return (
      <>
        <Link
          to={`${learnHome}/article/${article.slug}`}
          aria-label={`Resume ${article.title} — ${article.minutes} min read`}
          className={cn(learnCardSurface, 'flex max-w-md items-center gap-3 overflow-hidden p-3')}
        >
          <ProgressRing size={34} strokeWidth={3} accent={accent} progress={resumeCollProgress}>
            <Play aria-hidden style={{ color: accent }} className="size-3 fill-current" />
          </ProgressRing>
          <span className="min-w-0 flex-1">
            <span className="block text-2xs text-muted-foreground uppercase tracking-wide">
              Resume
            </span>
            <span className="block truncate font-medium">{article.title}</span>
          </span>
          <span className="flex shrink-0 items-center gap-1 text-muted-foreground text-xs max-md:hidden">
            <Clock aria-hidden className="size-3.5" /> {article.minutes} min
          </span>
          <ArrowRight aria-hidden className={cn('size-4 shrink-0', learnArrowNudge)} />
          <span
            aria-hidden
            style={{ background: accent, animationDelay: '560ms' }}
            className="absolute inset-x-0 bottom-0 h-0.5 origin-left animate-grow"
          />
        </Link>
        <button type="button" onClick={scrollToSection('paths')} className={quietLink}>
          Pick your path
        </button>
      </>
    )
  }
  if (completedCount > 0 && continueTarget) {
    return (
      <Link to={`${learnHome}/article/${continueTarget.slug}`} className={buttonClass()}>
        Continue learning
        <span className="max-w-[24ch] truncate max-md:hidden">· {continueTarget.title}</span>
        <ArrowRight aria-hidden />
      </Link>
    )
  }
  if (completedCount > 0) {
    return (
      <>
        <span className="flex items-center gap-1.5">
          <CircleCheck aria-hidden className="size-4 text-(--learn-level-beginner)" />
          All {LEARN_ARTICLES.length} guides read
        </span>
        <button type="button" onClick={scrollToSection('tools')} className={buttonClass()}>
          Explore the calculators
        </button>
      </>
    )
  }
  return (
    <button type="button" onClick={scrollToSection('paths')} className={buttonClass()}>
      Start learning
    </button>
  )
}
