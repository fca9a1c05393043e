-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.capitra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_letter public.capitra_letters;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, e ->> 'error' as error, e ->> 'text' as text,
      least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at
    from jsonb_array_elements(p_events) e
  loop
    select * into v_letter from public.capitra_letters where id = v.id for update;
    continue when v_letter.id is null;
    v_is_first := case v.event when 'opened' then coalesce(v_letter.opens, 0) = 0 when 'replied' then coalesce(v_letter.replies, 0) = 0 end;
    update public.capitra_letters set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.event when 'opened' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.event when 'clicked' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.event when 'replied' then coalesce(replies, 0) + 1 else replies end,
      opened_at = case v.event when 'opened' then coalesce(opened_at, v.at) else opened_at end,
      replied_at = case v.event when 'replied' then coalesce(replied_at, v.at) else replied_at end
    where id = v.id;
    select * into v_investor from public.capitra_investors where id = v_letter.investor_id and deleted_at is null;
    continue when v_investor.id is null;
    if v.event = 'replied' then
      insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, summary, date, details)
      values (v_letter.workspace_id, v_letter.round_id, v_letter.investor_id, 'email_received', left('Answered: ' || v_letter.subject, 1000),
        left(coalesce(v.text, ''), 50000),
        (v.at at time zone app.workspace_zone(v_letter.workspace_id))::date, jsonb_build_object('letter', v.id));
    end if;
    if v.event in ('replied', 'bounced', 'left', 'complained') then perform app.capitra_end_runs(v_investor.id); end if;
    if v_is_first then
      perform app.happened(v_investor, case v.event when 'opened' then 'email_opened' else 'email_replied' end,
        case v.event when 'replied' then array[app.first_here(v_letter.workspace_id, v_letter.sent_by)] end,
        jsonb_build_object('by', v_investor.name, 'notice', v_investor.name || ' answered', 'message', v_letter.subject));
    elsif v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
      perform app.notify(v_investor, 'email_failed', array[app.first_here(v_letter.workspace_id, v_letter.sent_by)], jsonb_build_object('severity', 'warning',
        'notice', format('Your letter to %s did not arrive', v_investor.name), 'message', v_letter.subject));
    end if;
  end loop;
end $$;

create or replace function app.parent_of(p_records regclass) returns regclass language sql stable set search_path = '' as $$
  select k.confrelid from pg_constraint k join pg_attribute a on a.attrelid = k.conrelid and k.conkey = array[a.attnum]
    join pg_attribute held on held.attrelid = k.confrelid and k.confkey = array[held.attnum]
  where k.conrelid = p_records and k.contype = 'f' and quote_ident(a.attname) = app.place_sql(p_records) and held.attname = 'id' limit 1
$$;

create or replace function app.home_of(p_records regclass, p_place uuid) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  v_parent constant regclass := app.parent_of(p_records);
  v_home uuid;
begin
  if app.place_sql(v_parent) is null then return p_place; end if;
  execute format('select %s from %s where id = $1', app.place_sql(v_parent), v_parent) into v_home using p_place;
  return coalesce(v_home, (select place from app.former_ids where key = p_place and records = v_parent), p_place);
end $$;

create or replace function app.root_of(p_records regclass, p_place uuid) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_parent constant regclass := app.parent_of(p_records);
begin
  if app.place_sql(p_records) in ('workspace_id', 'company_id') or app.place_sql(v_parent) is null then return p_place; end if;
  return app.root_of(v_parent, app.home_of(p_records, p_place));
end $$;

create or replace function app.settle_kept_rows(p_list app.kept_lists, p_scope uuid, p_columns text[], p_change jsonb)
returns table (id uuid, is_removed boolean, is_gone boolean, fields jsonb, disputed jsonb)
language plpgsql set search_path = '' as $$
declare
  v_table constant text := format('public.%I', p_list.list);
  v_changed constant jsonb := coalesce(p_change -> 'changed', '{}');
  v_removed constant uuid[] := array(select jsonb_array_elements_text(coalesce(p_change -> 'removed', '[]')));
  v_ids constant uuid[] := v_removed || array(select key::uuid from jsonb_each(v_changed));
  v_columns text;
  v_count bigint;
begin
  execute format('select count(*) from (select 1 from %s where id = any ($1) and %I = $2 order by id for update) r', v_table, p_list.scope)
  into v_count using v_ids, p_scope;
  execute format('select count(*) - $3 from %s where id = any ($1) and %I = $2', v_table, p_list.scope)
  into v_count using v_ids, p_scope, v_count;
  if v_count > 0 then raise exception 'You may not change this.' using errcode = '42501'; end if;

  -- Of a table with columns that nobody reads, the others.
  select coalesce(string_agg(', ' || quote_ident(name), ''), '') into v_columns from unnest(p_columns) name
  where name in (
    select split_part(jsonb_object_keys(b.value), '.', 1) from jsonb_each(coalesce(p_change -> 'before', '{}')) b
    union select split_part(f, '.', 1) from jsonb_each(v_changed) c cross join jsonb_object_keys(c.value) f where f like '%.%');
  return query execute format($q$
    with wanted as materialized (
      select key::uuid as id, false as is_removed, value as fields from jsonb_each($1)
      union all select id, true, '{}' from unnest($2) id
    ), found as materialized (
      select r.id, to_jsonb(r) as now from (select id%1$s from %2$s where id = any ($3) and %3$I = $4) r
    )
    select w.id, w.is_removed, f.id is null,
      case when f.id is null then w.fields else app.whole_columns(f.now, w.fields - array(select jsonb_object_keys(t.disputed) where t.disputed is not null)) end,
      t.disputed
    from wanted w left join found f using (id)
    left join lateral (
      select jsonb_object_agg(name, now) as disputed from (
        select name, case when name like '%%.%%' then app.json_part(f.now, app.json_path(name)) else f.now -> name end as now,
          case when name like '%%.%%' then $5 -> w.id::text -> name else v.seen -> name end as seen,
          case when name like '%%.%%' then w.fields -> name else v.typed -> name end as typed, false as is_lost
        -- Written as the columns have it, so that 1.50 and 1.5 are one number.
        from (select to_jsonb(jsonb_populate_record(null::%2$s, w.fields)) as typed,
          to_jsonb(jsonb_populate_record(null::%2$s, $5 -> w.id::text)) as seen offset 0) v
        cross join jsonb_object_keys($5 -> w.id::text) name
        where f.now ? split_part(name, '.', 1) and not (name like '%%.%%' and app.lost_item(f.now, name) is not null)
        union all
        select app.lost_item(f.now, name), 'null', null, null, true from jsonb_object_keys(w.fields) name
        where name like '%%.%%' and app.lost_item(f.now, name) is not null
      ) n
      where is_lost or now <> seen and (w.is_removed or not w.fields ? name or now <> typed or $7 ? name)
    ) d on f.id is not null and $5 ? w.id::text
    left join lateral (
      select d.disputed || coalesce(jsonb_object_agg(name, case when name like '%%.%%' then app.json_part(f.now, app.json_path(name)) else f.now -> name end) filter (where w.fields ? name), '{}') as disputed
      from jsonb_array_elements($6) own cross join jsonb_array_elements_text(own) name
      where exists (select from jsonb_array_elements_text(own) other where d.disputed ? other)
    ) t on d.disputed is not null
  $q$, v_columns, v_table, p_list.scope)
  using v_changed, v_removed, v_ids, p_scope, coalesce(p_change -> 'before', '{}'), coalesce(p_change -> 'together', '[]'),
    coalesce(p_change -> 'sums', '[]');
end $$;

create or replace function app.lock_table(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s enable row level security', p_table);
  execute format('revoke all on %s from anon', p_table);
  execute format('grant select, insert, update, delete on %s to authenticated', p_table);
  execute format('grant all on %s to service_role', p_table);
  perform app.stamp(p_table);
  perform app.make_tokens(p_table);
  perform app.keep_former(p_table);
  perform app.keep_in_place(p_table);
  perform app.limit_time(p_table);
end $$;

create or replace function app.keep_in_place(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare v_place constant text := app.place_sql(p_table);
begin
  if v_place = 'workspace_id' then
    perform app.keep_in_workspace(p_table);
  elsif v_place ~ '^\w+$' and app.parent_of(p_table) is distinct from 'auth.users'::regclass then
    execute format('create or replace trigger keep_place before update of %1$s on %2$s for each row
      when (new.%1$s is distinct from old.%1$s) execute function app.stay_in_place(%1$L)', v_place, p_table);
  end if;
end $$;

create or replace function app.stay_in_place() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.root_of(tg_relid, (to_jsonb(new) ->> tg_argv[0])::uuid) is distinct from app.root_of(tg_relid, (to_jsonb(old) ->> tg_argv[0])::uuid) then
    raise exception 'This stays in its workspace.' using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.keep_in_place(t) from (select tgrelid::regclass as t from pg_trigger where tgname = 'in_time') locked;

-- Of the slides the same is kept as of everything else now.
drop trigger stay on public.deckora_slides;
