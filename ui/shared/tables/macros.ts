export const macroVariableHelp =
  'Write $name to insert vars.name with its own type. It works bare and in quotes: {"fixtureIds": $fixtures}, ' +
  '{"value": $level}, {"name": "$label"}. The other values have explicit roots: $params, $state and $loop.';

export const macroCalculationHelp =
  'Calculations take numbers, "quoted strings", true and false, [arrays], references such as $name and vars.name, ' +
  'the operators + - * / %, comparisons, && || !, and the functions abs, ceil, clamp, floor, lerp, max, min and round.';
