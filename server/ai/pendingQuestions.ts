/** What was asked, by the ids of the answers that are being written. */
export class PendingQuestions<Asked> extends Map<string, Asked> {
  /** Hands on an answer. As long as it is written, whoever comes back finds the question. */
  async *track(id: string, asked: Asked, answer: AsyncIterable<string>) {
    this.set(id, asked)
    try {
      yield* answer
    } finally {
      this.delete(id)
    }
  }
}
