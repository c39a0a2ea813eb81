import grinningFace from '~icons/fluent-emoji-flat/grinning-face?raw'
import grinningFaceWithSmilingEyes from '~icons/fluent-emoji-flat/grinning-face-with-smiling-eyes?raw'
import beamingFaceWithSmilingEyes from '~icons/fluent-emoji-flat/beaming-face-with-smiling-eyes?raw'
import faceWithTearsOfJoy from '~icons/fluent-emoji-flat/face-with-tears-of-joy?raw'
import grinningFaceWithSweat from '~icons/fluent-emoji-flat/grinning-face-with-sweat?raw'
import smilingFaceWithSmilingEyes from '~icons/fluent-emoji-flat/smiling-face-with-smiling-eyes?raw'
import slightlySmilingFace from '~icons/fluent-emoji-flat/slightly-smiling-face?raw'
import winkingFace from '~icons/fluent-emoji-flat/winking-face?raw'
import smilingFaceWithHeartEyes from '~icons/fluent-emoji-flat/smiling-face-with-heart-eyes?raw'
import faceBlowingAKiss from '~icons/fluent-emoji-flat/face-blowing-a-kiss?raw'
import faceSavoringFood from '~icons/fluent-emoji-flat/face-savoring-food?raw'
import winkingFaceWithTongue from '~icons/fluent-emoji-flat/winking-face-with-tongue?raw'
import smilingFaceWithSunglasses from '~icons/fluent-emoji-flat/smiling-face-with-sunglasses?raw'
import starStruck from '~icons/fluent-emoji-flat/star-struck?raw'
import thinkingFace from '~icons/fluent-emoji-flat/thinking-face?raw'
import smirkingFace from '~icons/fluent-emoji-flat/smirking-face?raw'
import faceWithoutMouth from '~icons/fluent-emoji-flat/face-without-mouth?raw'
import faceWithRollingEyes from '~icons/fluent-emoji-flat/face-with-rolling-eyes?raw'
import sleepingFace from '~icons/fluent-emoji-flat/sleeping-face?raw'
import faceWithMedicalMask from '~icons/fluent-emoji-flat/face-with-medical-mask?raw'
import faceWithThermometer from '~icons/fluent-emoji-flat/face-with-thermometer?raw'
import partyingFace from '~icons/fluent-emoji-flat/partying-face?raw'
import smilingFaceWithHalo from '~icons/fluent-emoji-flat/smiling-face-with-halo?raw'
import pleadingFace from '~icons/fluent-emoji-flat/pleading-face?raw'
import cryingFace from '~icons/fluent-emoji-flat/crying-face?raw'
import loudlyCryingFace from '~icons/fluent-emoji-flat/loudly-crying-face?raw'
import faceWithSteamFromNose from '~icons/fluent-emoji-flat/face-with-steam-from-nose?raw'
import angryFace from '~icons/fluent-emoji-flat/angry-face?raw'
import faceScreamingInFear from '~icons/fluent-emoji-flat/face-screaming-in-fear?raw'
import fearfulFace from '~icons/fluent-emoji-flat/fearful-face?raw'
import downcastFaceWithSweat from '~icons/fluent-emoji-flat/downcast-face-with-sweat?raw'
import flushedFace from '~icons/fluent-emoji-flat/flushed-face?raw'
import shushingFace from '~icons/fluent-emoji-flat/shushing-face?raw'
import personFacepalming from '~icons/fluent-emoji-flat/person-facepalming?raw'
import thumbsUp from '~icons/fluent-emoji-flat/thumbs-up?raw'
import thumbsDown from '~icons/fluent-emoji-flat/thumbs-down?raw'
import okHand from '~icons/fluent-emoji-flat/ok-hand?raw'
import victoryHand from '~icons/fluent-emoji-flat/victory-hand?raw'
import clappingHands from '~icons/fluent-emoji-flat/clapping-hands?raw'
import foldedHands from '~icons/fluent-emoji-flat/folded-hands?raw'
import handshake from '~icons/fluent-emoji-flat/handshake?raw'
import flexedBiceps from '~icons/fluent-emoji-flat/flexed-biceps?raw'
import wavingHand from '~icons/fluent-emoji-flat/waving-hand?raw'
import eyes from '~icons/fluent-emoji-flat/eyes?raw'
import redHeart from '~icons/fluent-emoji-flat/red-heart?raw'
import brokenHeart from '~icons/fluent-emoji-flat/broken-heart?raw'
import rose from '~icons/fluent-emoji-flat/rose?raw'
import partyPopper from '~icons/fluent-emoji-flat/party-popper?raw'
import wrappedGift from '~icons/fluent-emoji-flat/wrapped-gift?raw'
import birthdayCake from '~icons/fluent-emoji-flat/birthday-cake?raw'
import hotBeverage from '~icons/fluent-emoji-flat/hot-beverage?raw'
import clinkingBeerMugs from '~icons/fluent-emoji-flat/clinking-beer-mugs?raw'
import fire from '~icons/fluent-emoji-flat/fire?raw'
import star from '~icons/fluent-emoji-flat/star?raw'
import sun from '~icons/fluent-emoji-flat/sun?raw'
import crescentMoon from '~icons/fluent-emoji-flat/crescent-moon?raw'
import lightBulb from '~icons/fluent-emoji-flat/light-bulb?raw'
import checkMarkButton from '~icons/fluent-emoji-flat/check-mark-button?raw'
import crossMark from '~icons/fluent-emoji-flat/cross-mark?raw'
import warning from '~icons/fluent-emoji-flat/warning?raw'
import pushpin from '~icons/fluent-emoji-flat/pushpin?raw'
import rocket from '~icons/fluent-emoji-flat/rocket?raw'

/** The emoji in the input's panel, in this order. */
const images: Record<string, string> = {
  '😀': grinningFace,
  '😄': grinningFaceWithSmilingEyes,
  '😁': beamingFaceWithSmilingEyes,
  '😂': faceWithTearsOfJoy,
  '😅': grinningFaceWithSweat,
  '😊': smilingFaceWithSmilingEyes,
  '🙂': slightlySmilingFace,
  '😉': winkingFace,
  '😍': smilingFaceWithHeartEyes,
  '😘': faceBlowingAKiss,
  '😋': faceSavoringFood,
  '😜': winkingFaceWithTongue,
  '😎': smilingFaceWithSunglasses,
  '🤩': starStruck,
  '🤔': thinkingFace,
  '😏': smirkingFace,
  '😶': faceWithoutMouth,
  '🙄': faceWithRollingEyes,
  '😴': sleepingFace,
  '😷': faceWithMedicalMask,
  '🤒': faceWithThermometer,
  '🥳': partyingFace,
  '😇': smilingFaceWithHalo,
  '🥺': pleadingFace,
  '😢': cryingFace,
  '😭': loudlyCryingFace,
  '😤': faceWithSteamFromNose,
  '😠': angryFace,
  '😱': faceScreamingInFear,
  '😨': fearfulFace,
  '😓': downcastFaceWithSweat,
  '😳': flushedFace,
  '🤫': shushingFace,
  '🤦': personFacepalming,
  '👍': thumbsUp,
  '👎': thumbsDown,
  '👌': okHand,
  '✌': victoryHand,
  '👏': clappingHands,
  '🙏': foldedHands,
  '🤝': handshake,
  '💪': flexedBiceps,
  '👋': wavingHand,
  '👀': eyes,
  '❤': redHeart,
  '💔': brokenHeart,
  '🌹': rose,
  '🎉': partyPopper,
  '🎁': wrappedGift,
  '🎂': birthdayCake,
  '☕': hotBeverage,
  '🍻': clinkingBeerMugs,
  '🔥': fire,
  '⭐': star,
  '☀': sun,
  '🌙': crescentMoon,
  '💡': lightBulb,
  '✅': checkMarkButton,
  '❌': crossMark,
  '⚠': warning,
  '📌': pushpin,
  '🚀': rocket,
}

export interface Emoji {
  /** The character that represents the emoji in messages. */
  text: string
  src: string
}

const withNamespace = (svg: string) => svg.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"')

export const emojis: Emoji[] = Object.entries(images).map(([text, svg]) => ({
  text,
  src: `data:image/svg+xml,${encodeURIComponent(withNamespace(svg))}`,
}))

/** Height of an emoji in the sprite, in pixels. */
export const emojiSize = 30
/** Creates one picture with all emoji: slow phones take more than a second to draw them one by one. */
function drawSprite() {
  const rows = Object.values(images).map((svg, row) => svg.replace('<svg', `<svg y="${row * emojiSize}"`))
  // The icons have a height of 1em.
  const size = `width="${emojiSize}" height="${rows.length * emojiSize}" font-size="${emojiSize}"`
  return new Blob([withNamespace(`<svg ${size}>${rows.join('')}</svg>`)], { type: 'image/svg+xml' })
}
let sprite = ''
/** Returns a short URL, since browsers parse it again for each emoji. */
export const emojiSprite = () => (sprite ||= URL.createObjectURL(drawSprite()))

const sources = new Map(emojis.map(({ text, src }) => [text, src]))
/** Ignores a character before a skin colour or a joiner: it is part of another emoji, which has no picture here. */
const emojiPattern = new RegExp(
  `(${Object.keys(images).join('|')})\\u{FE0F}?(?![\\u{1F3FB}-\\u{1F3FF}\\u200D])`,
  'u',
)

export type TextSegment = { name: 'span'; text: string } | { name: 'img'; text: string; src: string }

/** Splits a text into emoji, which are shown as pictures, and other text. */
export const textSegments = (text: string): TextSegment[] =>
  text
    .split(emojiPattern)
    .filter(Boolean)
    .map(part => {
      const src = sources.get(part)
      return src ? { name: 'img', text: part, src } : { name: 'span', text: part }
    })
