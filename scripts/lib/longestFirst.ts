import { BaseSequencer, type TestSpecification } from "vitest/node";

/**
 * Runs the test files whose paths hold one of `names` first. If they were begun last, they would keep a single
 * processor busy at the end.
 */
export function longestFirst(...names: string[]) {
  const isShort = ({ moduleId }: TestSpecification) => !names.some((name) => moduleId.includes(name));
  return class extends BaseSequencer {
    override async sort(files: TestSpecification[]) {
      return (await super.sort(files)).sort((a, b) => Number(isShort(a)) - Number(isShort(b)));
    }
  };
}
