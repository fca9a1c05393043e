/** Stands beside the company's name, so it has no text of its own. White, since most logos are made for paper. */
export const CompanyLogo = ({ src }: { src: string }) => (
  <img src={src} alt="" className="h-10 max-w-36 shrink-0 rounded-md bg-white object-contain p-1" />
)
