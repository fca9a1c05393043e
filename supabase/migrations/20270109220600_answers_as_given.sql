-- A question that somebody passed over was not answered with 0.
alter table app.rule_kinds add column blank_is_zero boolean not null default true;
update app.rule_kinds set blank_is_zero = false where app = 'inquira';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.takes_blank_for_zero(p_table regclass) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from app.rule_kinds where record_table = p_table::text and not blank_is_zero)
$$;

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
set check_function_bodies = on;
-- End of the functions.
