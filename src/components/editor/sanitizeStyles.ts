/** Allowed CSS rules, such as media queries and animations. Others might load files. */
const allowedRules: number[] = [
  CSSRule.STYLE_RULE,
  CSSRule.MEDIA_RULE,
  CSSRule.SUPPORTS_RULE,
  CSSRule.KEYFRAMES_RULE,
  CSSRule.KEYFRAME_RULE,
]

/**
 * Whether a CSS value may contain a URL. A "\" can hide the word "url", and an empty value may come from a shorthand
 * with a variable.
 */
export const mayLoadUrl = (value: string) =>
  !value || /(url|src|image|image-set|cross-fade|var|env|attr|if)\(|\\/i.test(value)

/** Selectors that depend on siblings or descendants are slow: a short mail could freeze the app for a minute. */
const slowSelector = /(^| )[+~] |:has\(/

type Rules = Pick<CSSStyleSheet, 'cssRules' | 'deleteRule'>

function sanitizeRules(rules: Rules) {
  for (let index = rules.cssRules.length - 1; index >= 0; index--) {
    const rule = rules.cssRules[index] as CSSRule & Partial<CSSStyleRule>
    if (!allowedRules.includes(rule.type) || slowSelector.test(rule.selectorText ?? '')) {
      rules.deleteRule(index)
      continue
    }
    for (const name of Array.from(rule.style ?? [])) {
      if (name.startsWith('--') || mayLoadUrl(rule.style!.getPropertyValue(name)))
        rule.style!.removeProperty(name)
    }
    if (rule.cssRules) sanitizeRules(rule as Rules)
  }
}

/** Returns the style sheet without anything that could load a file or freeze the app. */
export function sanitizeStyles(text: string) {
  const style = document.createElement('style')
  style.textContent = text
  // Documents without a window don't load anything.
  document.implementation.createHTMLDocument('').head.append(style)
  if (!style.sheet) return ''
  sanitizeRules(style.sheet)
  return Array.from(style.sheet.cssRules, ({ cssText }) => cssText).join('\n')
}
