import { wordsOf } from '../records/module.ts'

const emojis: Record<string, string> = {
  general: '📋',
  travel: '✈️',
  accommodation: '🏨',
  meals: '🍽️',
  transport: '🚕',
  equipment: '💻',
  training: '📚',
  communication: '📞',
  entertainment: '🎟️',
}

export const emojiOf = (category: string | null): string => emojis[category ?? ''] ?? '📋'

/** What people pay for, as they call it. Finance books each claim to an account of its own choice. */
export const claimCategories = Object.keys(emojis).map((value) => ({
  value,
  label: `${emojis[value]} ${wordsOf(value)}`,
}))
