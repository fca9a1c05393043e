-- The filter operators of src/lib/databases/recordFilters.ts for large tables: the same answers, worked out here.

-- A stored value as the text that filters compare.
create or replace function app.json_words(p_value jsonb) returns text language sql immutable set search_path = '' as $$
  select coalesce(case jsonb_typeof(p_value)
    when 'array' then (
      select string_agg(app.json_words(item), ',' order by n) from jsonb_array_elements(p_value) with ordinality e (item, n)
    )
    when 'object' then coalesce(p_value ->> 'name', p_value ->> 'url')
    when 'number' then trim_scale((p_value #>> '{}')::numeric)::text
    else p_value #>> '{}'
  end, '')
$$;

-- A day, which begins at midnight UTC, or a moment; null for anything else.
create or replace function app.read_moment(p_text text) returns timestamptz language plpgsql stable set search_path = '' as $$
declare v_day int;
begin
  if p_text !~ '^[12]\d{3}-(0[1-9]|1[0-2])-\d\d([T ]([01]\d|2[0-3]):[0-5]\d(:[0-5]\d(\.\d{1,9})?)?(Z|[+-][01]\d:[0-5]\d)?)?$' then
    return null;
  end if;
  v_day := substr(p_text, 9, 2);
  -- The 31st of a shorter month is no day.
  if extract(day from make_date(left(p_text, 4)::int, substr(p_text, 6, 2)::int, 1) + v_day - 1) <> v_day then
    return null;
  end if;
  return (p_text || case when length(p_text) = 10 then ' 00:00Z' when p_text ~ '(Z|[+-]\d\d:\d\d)$' then '' else 'Z' end)::timestamptz;
end $$;

-- The number that a text stands for: nothing is 0, and what is no number is null. One of more than a hundred digits is
-- none either; looking for that in each text takes fifteen times as long, so it is for the long ones alone.
create or replace function app.read_number_sql(p_text text) returns text language sql immutable set search_path = '' as $$
  select format($f$case when %1$s !~ '\S' then 0
    when length(%1$s) <= 100 then substring(%1$s from '^\s*([+-]?(?:\d+(?:\.\d*)?|\.\d+))\s*$')::float8
    else substring(%1$s from '^\s*([+-]?(?:\d{1,100}(?:\.\d{0,100})?|\.\d{1,100}))\s*$')::float8 end$f$, p_text)
$$;

-- Whether what is left empty is less than 5. Of a question that somebody passed over, a rule would act on an answer they never gave.
create or replace function app.takes_blank_for_zero(p_table regclass) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from app.rule_kinds where record_table = p_table::text and not blank_is_zero)
$$;

-- One condition as SQL about a row called "r". People filter by what they may read; any other field is empty.
create or replace function app.condition_sql(p_table regclass, p_condition jsonb) returns text
language plpgsql stable set search_path = '' as $$
declare
  v_field constant text := p_condition ->> 'field';
  v_value constant text := app.json_words(p_condition -> 'value');
  v_wanted constant text := quote_literal(lower(v_value collate "und-x-icu"));
  v_number constant text := app.read_number_sql(quote_literal(v_value));
  v_column text;
  v_type text;
  v_text text := '''''';
  v_amount text;
  v_moment text;
  v_sql text;
begin
  select quote_ident(attname), case when typcategory = 'A' then 'list' else typname end into v_column, v_type
  from pg_attribute a join pg_type t on t.oid = a.atttypid
  where attrelid = p_table and attnum > 0 and not attisdropped
    and attname = case when v_field like 'custom\_fields.%' then 'custom_fields' else v_field end
    and has_column_privilege('authenticated', p_table, attnum, 'select');
  if v_field like 'custom\_fields.%' and v_type = 'jsonb' then
    -- As app.json_words has them, without a call for each of fifty thousand rows.
    v_text := format($f$case coalesce(jsonb_typeof(r.custom_fields -> %1$L), 'null') when 'null' then '' when 'string' then r.custom_fields ->> %1$L
      when 'number' then trim_scale((r.custom_fields ->> %1$L)::numeric)::text else app.json_words(r.custom_fields -> %1$L) end$f$, substr(v_field, 15));
  elsif v_column is not null then
    v_text := format(case
      when v_type = 'list' then 'coalesce(array_to_string(r.%s, '','', ''''), '''')'
      when v_type = 'jsonb' then 'app.json_words(r.%s)'
      when v_type in ('int2', 'int4', 'int8', 'numeric') then 'coalesce(trim_scale(r.%s::numeric)::text, '''')'
      when v_type in ('date', 'timestamptz') then 'coalesce(to_jsonb(r.%s) #>> ''{}'', '''')'
      else 'coalesce(r.%s::text, '''')'
    end, v_column);
  end if;
  v_amount := case when v_type in ('int2', 'int4', 'int8', 'numeric') then format('coalesce(r.%s, 0)::float8', v_column) else app.read_number_sql(v_text) end;
  if v_field like 'custom\_fields.%' and not app.takes_blank_for_zero(p_table) then
    v_amount := format('case when %s <> '''' then %s end', v_text, v_amount);
  end if;
  v_moment := case v_type
    when 'timestamptz' then 'r.' || v_column
    when 'date' then format('r.%s::timestamp at time zone ''UTC''', v_column)
    else format('app.read_moment(%s)', v_text)
  end;

  v_sql := case p_condition ->> 'operator'
    when 'equals' then '%1$s = %2$s'
    when 'not_equals' then '%1$s <> %2$s'
    when 'contains' then 'strpos(%1$s, %2$s) > 0'
    when 'not_contains' then 'strpos(%1$s, %2$s) = 0'
    when 'starts_with' then 'starts_with(%1$s, %2$s)'
    when 'ends_with' then 'right(%1$s, length(%2$s)) = %2$s'
  end;
  if v_sql is not null then return format(v_sql, format('lower(%s collate "und-x-icu")', v_text), v_wanted); end if;

  v_sql := case p_condition ->> 'operator'
    when 'greater_than' then format('%s > %s', v_amount, v_number)
    when 'less_than' then format('%s < %s', v_amount, v_number)
    when 'between' then format('%s between %s and %s', v_amount, v_number,
      case when p_condition ->> 'value2' is null then v_number
        else app.read_number_sql(quote_literal(app.json_words(p_condition -> 'value2'))) end)
    when 'is_set' then v_text || ' <> '''''
    when 'is_not_set' then v_text || ' = '''''
    when 'before' then format('%s < %L::timestamptz', v_moment, app.read_moment(v_value))
    when 'after' then format('%s > %L::timestamptz', v_moment, app.read_moment(v_value))
    when 'in_last_days' then format('extract(epoch from now() - %s) / 86400 <= %s', v_moment, v_number)
    when 'not_in_last_days' then format('%s in ('''', ''0'', ''false'') or extract(epoch from now() - %s) / 86400 > %s',
      v_text, v_moment, v_number)
    else 'true'
  end;
  return format('coalesce(%s, false)', v_sql);
end $$;

-- The groups of a filter; an older one is a single group by itself.
create or replace function app.filter_groups(p_filter jsonb) returns setof jsonb language sql immutable set search_path = '' as $$
  select jsonb_array_elements(case when p_filter ? 'groups' then app.list(p_filter -> 'groups') else jsonb_build_array(p_filter) end)
$$;

-- More than anybody puts together by hand would hold up everybody, each time that a row is looked at.
create or replace function app.require_few_conditions(p_filter jsonb) returns void language plpgsql immutable set search_path = '' as $$
begin
  if (select sum(jsonb_array_length(app.list(g -> 'conditions'))) from app.filter_groups(p_filter) g) > 200 then
    raise exception 'These are too many conditions: a filter can have 200 of them.' using errcode = 'PT422';
  end if;
end $$;

-- A whole filter as SQL about a row called "r": a row meets each group, and of a group all conditions or any.
create or replace function app.filter_sql(p_table regclass, p_filter jsonb) returns text
language sql stable set search_path = '' as $$
  select app.require_few_conditions(p_filter);
  select coalesce(string_agg(format('(%s)', conditions), ' and '), 'true')
  from app.filter_groups(p_filter) g, lateral (
    select string_agg(format('(%s)', app.condition_sql(p_table, c)), case g ->> 'logic' when 'or' then ' or ' else ' and ' end) as conditions
    from jsonb_array_elements(app.list(g -> 'conditions')) c
  ) joined
  where conditions is not null
$$;

-- Whether each of these conditions compares in a way that is known here. What is not known holds for everyone: a list that
-- people look at shows too much rather than too little, but nothing should act by itself on that.
create or replace function app.knows_conditions(p_conditions jsonb) returns boolean language sql immutable set search_path = '' as $$
  select coalesce(bool_and(coalesce(c ->> 'operator' = any (
    '{equals,not_equals,contains,not_contains,starts_with,ends_with,greater_than,less_than,between,is_set,is_not_set,in_last_days,not_in_last_days,before,after}'), false)), true)
  from jsonb_array_elements(app.list(p_conditions)) c
$$;

-- Why nobody may be written to by this filter, or null. What is left open in one matches everyone.
create or replace function app.filter_gap(p_table regclass, p_filter jsonb) returns text
language sql stable set search_path = '' as $$
  with condition as (
    select c, c ->> 'operator' as operator, split_part(c ->> 'field', '.', 1) as field
    from app.filter_groups(p_filter) g, jsonb_array_elements(app.list(g -> 'conditions')) c
  )
  select case
    when not exists (select from condition) then 'This segment has no condition yet, so it would reach everyone.'
    else (
      select case
        when not exists (select from pg_attribute where attrelid = p_table and attname = field and attnum > 0
          and has_column_privilege('authenticated', p_table, attnum, 'select'))
          then format('This segment asks for “%s”, which nobody has.', c ->> 'field')
        when not app.knows_conditions(jsonb_build_array(c))
          then format('This segment has a condition that is not known here: “%s”.', operator)
        when operator not in ('is_set', 'is_not_set') and trim(app.json_words(c -> 'value')) = ''
          then format('A condition of this segment has no value: “%s”.', c ->> 'field')
      end as gap
      from condition order by gap limit 1
    )
  end
$$;
