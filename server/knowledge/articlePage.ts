import { html } from 'hono/html'
import { formatDate } from '../../src/app/formatting/dates'
import { videoPlayer, editorHtml, type WrittenPage } from '../plainPage'
import type { Article } from './article'

/** A web page for readers without the app. Attachments are left out, since they need an account. */
export const articlePage = (article: Article, author: string): WrittenPage => ({
  title: article.title,
  subtitle: `作者：${author} · ${formatDate(article.time)}`,
  text: html`${[article.video, article.videoLink].filter(Boolean).map(videoPlayer)}
  ${article.ctype === '1' ? editorHtml(article.content) : '文章内容为表格，请在网页端查看！'}`,
})
