interface OutsideTitleProps {
  title: string
  /** Whose it is; some workspaces have no name of their own. */
  company?: string | null
}

/** At the head of something that fills the screen: what it is, and who shows it. */
export const OutsideTitle = ({ title, company }: OutsideTitleProps) => (
  <div className="min-w-0 flex-1">
    <h1 dir="auto" className="truncate font-semibold text-base leading-5">
      {title}
    </h1>
    {company && (
      <p dir="auto" className="truncate text-xs leading-4 opacity-70">
        {company}
      </p>
    )}
  </div>
)
