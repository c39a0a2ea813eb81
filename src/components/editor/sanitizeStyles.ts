/** Rules for elements, alone or for some screens, and animations. Fonts, imports and what is new may load something. */
const keptRules: number[] = [
  CSSRule.STYLE_RULE,
  CSSRule.MEDIA_RULE,
  CSSRule.SUPPORTS_RULE,
  CSSRule.KEYFRAMES_RULE,
  CSSRule.KEYFRAME_RULE,
]

/**
 * Whether a value may name an address. Where a browser keeps one as it was written, such as those with variables, a
 * "\" can hide the name of a function, and the parts of a shorthand have no value of their own.
 */
export const mayLoadUrl = (value: string) =>
  !value || /(url|src|image|image-set|cross-fade|var|env|attr|if)\(|\\/i.test(value)

/** These compare each element with all beside it or in it: a short mail could hold up its reader for a minute. */
const slowSelector = /(^| )[+~] |:has\(/

type Rules = Pick<CSSStyleSheet, 'cssRules' | 'deleteRule'>

function clean(rules: Rules) {
  for (let index = rules.cssRules.length - 1; index >= 0; index--) {
    const rule = rules.cssRules[index] as CSSRule & Partial<CSSStyleRule>
    if (!keptRules.includes(rule.type) || slowSelector.test(rule.selectorText ?? '')) {
      rules.deleteRule(index)
      continue
    }
    for (const name of Array.from(rule.style ?? [])) {
      if (name.startsWith('--') || mayLoadUrl(rule.style!.getPropertyValue(name)))
        rule.style!.removeProperty(name)
    }
    if (rule.cssRules) clean(rule as Rules)
  }
}

/** A style sheet that loads nothing, as the browser reads it. */
export function sanitizeStyles(text: string) {
  const style = document.createElement('style')
  style.textContent = text
  // In a document that no window shows nothing loads yet.
  document.implementation.createHTMLDocument('').head.append(style)
  if (!style.sheet) return ''
  clean(style.sheet)
  return Array.from(style.sheet.cssRules, ({ cssText }) => cssText).join('\n')
}
