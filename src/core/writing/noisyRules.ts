/** Rules that are wrong too often, or a matter of taste: only those who ask for everything hear of them. */
export const noisyRules = {
  OxfordComma: false,
  ExpandTimeShorthands: false,
  MissingTo: false,
  DoubleClick: false,
  OrthographicConsistency: false,
  SplitWords: false,
  LetsConfusion: false,
}
