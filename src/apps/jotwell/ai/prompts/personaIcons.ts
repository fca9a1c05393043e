/** The signs that a persona can have. */
export const personaIcons = ['✨', '🧑‍💼', '⚖️', '📈', '✍️', '🔍', '🎓', '🧪', '🌍', '🛠️'] as const
