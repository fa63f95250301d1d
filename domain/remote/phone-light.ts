/** What the desk remembers of lamps that people with phones have lit. */
export interface PhoneLight {
  /** The phone's id by the lamp's. */
  litBy: Readonly<Record<string, string>>;
}
