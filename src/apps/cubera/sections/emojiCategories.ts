/** Emojis by category, each with the words under which people look for it. */
const written: Record<string, string> = {
  Smileys:
    '😀 happy grin|😊 smile blush|😂 laugh tears|😍 love eyes|😎 cool sunglasses|🤔 think wonder|😴 sleep tired|🥳 party celebrate|😅 relief sweat|🙃 upside down|😢 sad cry|😡 angry|🤯 mind blown|🤖 robot ai|👻 ghost|💩 poo',
  People:
    '👋 wave hello|👍 thumbs up yes|👎 thumbs down no|👏 clap applause|🙌 hands hooray|🤝 handshake deal|🙏 thanks please|💪 strong muscle|✍️ write hand|👀 eyes look|🧠 brain mind|👥 people team|🧑‍💻 developer computer|🧑‍🎨 artist design|🧑‍🏫 teacher lesson|🧑‍⚖️ judge legal',
  Nature:
    '🌱 seedling plant grow|🌳 tree|🌵 cactus|🌸 flower blossom|🍀 clover luck|🌍 earth world|🌙 moon night|☀️ sun day|⛅ cloud weather|🌈 rainbow|🔥 fire hot|💧 water drop|❄️ snow cold|🐶 dog|🐱 cat|🦊 fox|🐝 bee busy|🦋 butterfly',
  Food: '🍎 apple fruit|🍋 lemon|🍓 strawberry|🥑 avocado|🍕 pizza|🍔 burger|🍣 sushi|🍪 cookie|🎂 cake birthday|☕ coffee tea|🍺 beer|🍷 wine',
  Activities:
    '⚽ football soccer|🏀 basketball|🎯 target goal|🎮 game play|🎲 dice chance|🎨 palette art paint|🎬 film movie|🎵 music note|🎸 guitar|🏆 trophy win|🥇 medal first|🎉 party celebrate|🎁 gift present|✈️ plane travel|🚗 car drive|🚀 rocket launch|⛵ boat sail|🏠 house home',
  Objects:
    '📝 memo note write|📄 page document|📚 books library|📖 book read|📌 pin|📎 paperclip|📅 calendar date|📊 chart numbers|📈 growth up|💡 idea light bulb|🔧 wrench tool|⚙️ gear settings|🔒 lock private|🔑 key|💻 laptop computer|📱 phone mobile|📷 camera photo|🎥 video camera|🎧 headphones audio|✉️ mail letter|💰 money|💳 card payment|⏰ clock alarm|📦 box package|🗂️ folder files|🧩 puzzle piece|🧪 test science|🧱 brick block',
  Symbols:
    '❤️ red heart love|💙 blue heart|💚 green heart|💛 yellow heart|💜 purple heart|⭐ star favorite|✨ sparkles new|⚡ lightning fast|✅ check done|❌ cross wrong|❗ exclamation important|❓ question|⚠️ warning|🚫 forbidden|♻️ recycle|🔗 link chain|➕ plus add|💯 hundred perfect|🔴 red circle|🟢 green circle|🔵 blue circle|🟡 yellow circle',
}

export interface Emoji {
  emoji: string
  words: string
}

export const emojiCategories: { name: string; emojis: Emoji[] }[] = Object.entries(written).map(
  ([name, list]) => ({
    name,
    emojis: list.split('|').map((entry) => {
      const end = entry.indexOf(' ')
      return { emoji: entry.slice(0, end), words: entry.slice(end + 1) }
    }),
  }),
)

/** By its name, or by the emoji itself when it was pasted. */
export function findEmojis(search: string): Emoji[] {
  const sought = search.trim().toLowerCase()
  return emojiCategories
    .flatMap(({ emojis }) => emojis)
    .filter(({ emoji, words }) => words.includes(sought) || emoji.includes(sought))
}
