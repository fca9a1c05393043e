import { Languages, Lightbulb, MousePointerClick, Sparkles } from 'lucide-react'

const features = [
  { icon: Lightbulb, title: 'With a reason', text: 'Each issue says what is wrong, and why.' },
  { icon: MousePointerClick, title: 'Mended with a click', text: 'One by one, or all at once.' },
  { icon: Languages, title: 'Fifteen languages', text: 'English works without an AI model, too.' },
]

/** What stands beside a text before its first check. */
export const CheckReadyState = () => (
  <div className="flex flex-col gap-6 py-4">
    <div className="text-center">
      <span className="mx-auto flex size-10 items-center justify-center rounded-lg bg-primary-tint text-primary">
        <Sparkles aria-hidden className="size-5" />
      </span>
      <p className="mt-3 font-medium text-base">Ready to polish your writing</p>
      <p className="mt-1 text-balance text-muted-foreground">
        Click <strong className="text-foreground">Analyze</strong> to check your document for
        grammar, spelling, and style improvements.
      </p>
    </div>
    <ul className="flex flex-col gap-2">
      {features.map(({ icon: Icon, title, text }) => (
        <li key={title} className="flex gap-3 rounded-lg border bg-card px-3 py-2.5">
          <Icon aria-hidden className="mt-0.5 size-4 text-muted-foreground" />
          <span>
            <span className="block font-medium">{title}</span>
            <span className="text-muted-foreground text-xs">{text}</span>
          </span>
        </li>
      ))}
    </ul>
  </div>
)
