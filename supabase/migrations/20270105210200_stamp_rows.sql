-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.stamp_row() returns trigger language plpgsql set search_path = '' as $$
declare
  v_once constant text[] := tg_argv[0];
  v_new constant jsonb := to_jsonb(new);
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_status constant text := case
    when v_new -> 'status' is distinct from v_old -> 'status' then v_new ->> 'status' end;
  v_decides constant boolean := v_status = any ('{approved,accepted,declined,rejected,denied}');
  v_stamps jsonb := '{}';
  v_column text;
  v_act text;
  v_stamp jsonb;
begin
  foreach v_column in array v_once || tg_argv[1]::text[] loop
    v_act := left(v_column, -3);
    v_stamp := case when v_column like '%\_at' then to_jsonb(now()) else coalesce(to_jsonb(auth.uid()), 'null') end;
    if v_column = any (v_once) then
      if tg_op = 'UPDATE' then v_stamp := v_old -> v_column; end if;
    elsif v_act = 'decided' and v_status = 'pending' then
      v_stamp := 'null';
    elsif v_act = 'updated' or v_act = v_status or v_act = 'decided' and v_decides then
      null;
    elsif v_new ->> v_column is null or v_new -> v_column = v_old -> v_column then
      continue;
    end if;
    continue when v_stamp = v_new -> v_column;
    continue when v_column like '%\_at' and tg_op = 'INSERT' and v_new ->> v_column is not null
      -- Elsewhere, a company may be a customer's name.
      and app.is_new_company(app.as_id(v_new ->> 'company_id'));
    v_stamps := v_stamps || jsonb_build_object(v_column, v_stamp);
  end loop;
  return jsonb_populate_record(new, v_stamps);
end $$;
set check_function_bodies = on;
-- End of the functions.
