import type { SettingsPanel } from '#core/frame/settings/settingsPanels.ts'

type Findable = Pick<SettingsPanel, 'label' | 'description' | 'keywords'>

function scoreOf(word: string, { label, description, keywords = [] }: Findable): number {
  const name = label.toLowerCase()
  const words = keywords.map((keyword) => keyword.toLowerCase())
  const byName = name === word ? 100 : name.startsWith(word) ? 60 : name.includes(word) ? 30 : 0
  const byKeyword = words.includes(word) ? 25 : words.join(' ').includes(word) ? 12 : 0
  return byName + byKeyword + (description.toLowerCase().includes(word) ? 4 : 0)
}

/** The panels in which every word of the query is found, best first. */
export function scoreSettingsSearch<Panel extends Findable>(
  panels: readonly Panel[],
  query: string,
): readonly Panel[] {
  const words = query.trim().toLowerCase().split(/\s+/).filter(Boolean)
  if (words.length === 0) return panels
  return panels
    .map((panel) => ({ panel, scores: words.map((word) => scoreOf(word, panel)) }))
    .filter(({ scores }) => scores.every((score) => score > 0))
    .map(({ panel, scores }) => ({ panel, score: scores.reduce((sum, score) => sum + score, 0) }))
    .sort((a, b) => b.score - a.score || a.panel.label.localeCompare(b.panel.label))
    .map(({ panel }) => panel)
}
