import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

/**
 * Replaces the AI model. It repeats the question. Questions with 慢 are answered slowly, those with 详细 without an end.
 */
export async function startFakeModel() {
  const server = createServer((request, response) => {
    let asked = ''
    request.on('data', part => (asked += part))
    request.on('end', () => {
      const send = (content: string) =>
        response.write(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`)
      const { messages } = JSON.parse(asked) as { messages: { content: string }[] }
      const [question] = messages.at(-1)!.content.split('\n').slice(-1)
      send(`**关于**“${question}”：`)
      const end = () => response.end('data: [DONE]\n\n')
      if (question.includes('慢')) return setTimeout(end, 3000)
      if (!question.includes('详细')) return end()
      const writing = setInterval(() => send('还有很多要说。\n\n'), 20)
      response.on('close', () => clearInterval(writing))
    })
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/chat/completions`,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
