/** The parts of a position's address, each empty when unknown. */
export interface Address {
  province: string
  city: string
  district: string
  street: string
  streetNum: string
  /** The nearest building or place with a name. */
  poiName: string
}
