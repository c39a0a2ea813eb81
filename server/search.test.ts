import { expect, it } from 'vitest'
import { textOfHtml } from '../src/app/textOfHtml'

it.each([
  ['<p>一 &amp; 二</p><p>三</p>', '一 & 二\n三'],
  ['<style>p { color: red }</style><p>文</p><SCRIPT src="x">go()</SCRIPT>', '文'],
  ['文<style>p {', '文'],
])('reads %s as "%s"', (html, text) => expect(textOfHtml(html)).toBe(text))
