/** Questions whose answers are being written, by the id of the answer. */
export class PendingQuestions<Question> extends Map<string, Question> {
  /** Yields the pieces of the answer. Until it ends, users who open the page again find their question. */
  async *track(id: string, question: Question, answer: AsyncIterable<string>) {
    this.set(id, question)
    try {
      yield* answer
    } finally {
      this.delete(id)
    }
  }
}
