import { createStore, type StoreApi } from 'zustand/vanilla';

/** A new value, or how to make it from the latest one. */
export type Update<Value> = Value | ((previous: Value) => Value);

/** `zoomRegions` is written by `setZoomRegions`. */
type Setters<Values> = {
  [Key in keyof Values & string as `set${Capitalize<Key>}`]: (update: Update<Values[Key]>) => void;
};

export type ValueState<Values, Actions = object> = Values & Setters<Values> & Actions;

/** A value that can be changed without redrawing any component. */
export interface Cell<Value> {
  current: Value;
}

export function cell<Value>(current: Value): Cell<Value> {
  return { current };
}

/**
 * A store of plain values with a setter for each. Values are replaced and never changed in place,
 * so an old list can be compared with the new one by identity.
 */
export function createValueStore<Values extends object, Actions extends object = object>(
  values: Values,
  createActions?: (store: StoreApi<ValueState<Values, Actions>>) => Actions,
): StoreApi<ValueState<Values, Actions>> {
  const store = createStore<ValueState<Values, Actions>>(() => ({}) as ValueState<Values, Actions>);
  const setters = Object.fromEntries(
    Object.keys(values).map((key) => [
      `set${key.charAt(0).toUpperCase()}${key.slice(1)}`,
      (update: unknown) => {
        const previous = (store.getState() as Record<string, unknown>)[key];
        const next = typeof update === 'function' ? update(previous) : update;
        if (!Object.is(previous, next)) {
          store.setState({ [key]: next } as Partial<ValueState<Values, Actions>>);
        }
      },
    ]),
  );
  store.setState({ ...values, ...setters } as ValueState<Values, Actions>, true);
  if (createActions) {
    store.setState(createActions(store) as Partial<ValueState<Values, Actions>>);
  }
  return store;
}
