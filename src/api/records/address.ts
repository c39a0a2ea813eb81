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

/** A place on the map, in GCJ-02. */
export interface NamedPlace {
  /** Empty for a point without a name of its own. */
  name: string
  address: string
  latitude: number
  longitude: number
}
