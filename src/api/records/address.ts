/** Address of a position. Unknown parts are empty. */
export interface Address {
  province: string
  city: string
  district: string
  street: string
  streetNum: string
  /** The nearest place that has a name. Without a map service, the coordinates. */
  poiName: string
}

/** A place on the map, with GCJ-02 coordinates. */
export interface NamedPlace {
  /** Empty if the place has no name. */
  name: string
  address: string
  latitude: number
  longitude: number
}
