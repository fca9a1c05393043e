-- What an investor promised and sent is worked out from what was entered with them and from what was logged, each in its own place.
alter table public.capitra_activities add column amount numeric check (amount >= 0);
comment on column public.capitra_activities.amount is 'What a commitment or a wire came to, while it counts.';
alter table public.capitra_investors add column committed_total numeric, add column wired_total numeric;
comment on column public.capitra_investors.committed_total is 'What was entered and what was logged, worked out by the database.';
drop trigger tell_of_change on public.capitra_investors;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.capitra_merge_investors(p_kept uuid, p_gone uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_kept public.capitra_investors;
  v public.capitra_investors;
  v_committed numeric;
begin
  perform from public.capitra_investors where id in (p_kept, p_gone) order by id for update;
  select * into v_kept from public.capitra_investors
  where id = p_kept and deleted_at is null and workspace_id = any (app.my_workspaces('editor'));
  select * into v from public.capitra_investors
  where id = p_gone and id <> p_kept and deleted_at is null and workspace_id = v_kept.workspace_id and round_id = v_kept.round_id;
  if v.id is null then raise exception 'One of them isn’t in this round any more.' using errcode = 'PT404'; end if;
  perform set_config('app.is_quiet', 'on', true);
  v_committed := nullif(coalesce(greatest(v_kept.committed_total, v_kept.wired_total), 0)
    + coalesce(case when v.passed_on is null then greatest(v.committed_total, v.wired_total) else v.wired_total end, 0), 0);
  -- First, so that nothing more is written to them twice. Whoever brings them back brings no money.
  update public.capitra_investors set deleted_at = now(), committed_amount = null, wired_amount = null where id = v.id;

  update public.capitra_activities set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  -- None of their promises was for both: what they promised together is entered, and these stand as they were told.
  update public.capitra_activities set amount = null, details = details || jsonb_build_object('amount', amount)
  where investor_id = v_kept.id and workspace_id = v_kept.workspace_id and type = 'commitment' and amount is not null;
  update public.capitra_letters set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  update public.capitra_entries set data = data || jsonb_build_object('investorId', v_kept.id)
  where workspace_id = v.workspace_id and data ->> 'investorId' = v.id::text;
  update public.capitra_room_visits set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  delete from public.capitra_room_requests r where investor_id = v.id and workspace_id = v.workspace_id
    and exists (select from public.capitra_room_requests where document_id = r.document_id and investor_id = v_kept.id);
  update public.capitra_room_requests set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  -- One link is enough, and the one that people see is the one that they can end.
  update public.capitra_room_links set is_active = false where investor_id = v.id and workspace_id = v.workspace_id
    and exists (select from public.capitra_room_links where investor_id = v_kept.id and is_active);
  update public.capitra_room_links set investor_id = v_kept.id where investor_id = v.id and workspace_id = v.workspace_id;
  update public.capitra_documents set allowed_investor_ids = array(select distinct unnest(array_replace(allowed_investor_ids, v.id, v_kept.id)))
  where workspace_id = v.workspace_id and v.id = any (allowed_investor_ids);

  update public.capitra_investors i set
    firm = coalesce(nullif(i.firm, ''), v.firm),
    title = coalesce(nullif(i.title, ''), v.title),
    email = coalesce(nullif(i.email, ''), v.email),
    phone = coalesce(nullif(i.phone, ''), v.phone),
    intro_source = coalesce(nullif(i.intro_source, ''), v.intro_source),
    thesis_fit_score = coalesce(i.thesis_fit_score, v.thesis_fit_score),
    check_size_min = coalesce(i.check_size_min, v.check_size_min),
    check_size_max = coalesce(i.check_size_max, v.check_size_max),
    owner_id = coalesce(i.owner_id, v.owner_id),
    sector_focus = array(select distinct unnest(i.sector_focus || v.sector_focus)),
    stage_focus = array(select distinct unnest(i.stage_focus || v.stage_focus)),
    portfolio_companies = array(select distinct unnest(i.portfolio_companies || v.portfolio_companies)),
    tags = array(select distinct unnest(i.tags || v.tags)),
    notes = left(concat_ws(e'\n\n', nullif(i.notes, ''), nullif(v.notes, '')), 100000),
    last_contact_date = greatest(i.last_contact_date, v.last_contact_date),
    next_follow_up_date = least(i.next_follow_up_date, v.next_follow_up_date),
    details = v.details || i.details,
    reached = v.reached || i.reached,
    committed_amount = v_committed,
    -- Their logged wires came along.
    wired_amount = nullif(coalesce(i.wired_amount, 0) + coalesce(v.wired_amount, 0), 0),
    stage = case when i.stage = 'wired' and coalesce(v_kept.wired_total, 0) + coalesce(v.wired_total, 0) < v_committed then 'committed' else i.stage end
  where i.id = v_kept.id;
end $$;

select app.offer('public.capitra_merge_investors(uuid,uuid)', 'authenticated');

create or replace function app.capitra_count_money() returns trigger language plpgsql set search_path = '' as $$
begin
  select
    coalesce((array_agg(a.amount order by a.date desc, a.created_at desc, a.id) filter (where a.type = 'commitment'))[1], new.committed_amount),
    coalesce(sum(a.amount) filter (where a.type = 'wire_received') + coalesce(new.wired_amount, 0), new.wired_amount)
  into new.committed_total, new.wired_total
  from public.capitra_activities a
  where a.investor_id = new.id and a.workspace_id = new.workspace_id and a.amount is not null;
  return new;
end $$;

create or replace function app.capitra_note_money() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.capitra_investors set committed_total = null, wired_total = null
  where id in (old.investor_id, new.investor_id) and workspace_id in (old.workspace_id, new.workspace_id);
  return null;
end $$;

create or replace function app.capitra_tell_of_change() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.stage <> old.stage then
    perform app.happened(new, 'stage_change', p_details => jsonb_build_object('from', old.stage, 'to', new.stage));
  end if;
  if new.warmth <> old.warmth then
    perform app.happened(new, 'warmth_change', p_details => jsonb_build_object('from', old.warmth, 'to', new.warmth));
  end if;
  if coalesce(new.committed_total, 0) > coalesce(old.committed_total, 0) then
    perform app.happened(new, 'commitment_received', app.workspace_team(new.workspace_id),
      jsonb_build_object('from', old.committed_total, 'to', new.committed_total, 'notice', new.name || ' committed'));
  end if;
  if coalesce(new.wired_total, 0) > coalesce(old.wired_total, 0) then
    perform app.happened(new, 'wire_received', app.workspace_team(new.workspace_id),
      jsonb_build_object('from', old.wired_total, 'to', new.wired_total, 'notice', 'Money arrived from ' || new.name));
  end if;
  -- Whoever said no, or was deleted, gets nothing more by itself.
  if new.passed_on is not null and old.passed_on is null or new.deleted_at is not null and old.deleted_at is null then
    perform app.capitra_end_runs(new.id);
  end if;
  return null;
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
      where is_lost or now <> seen and (w.is_removed or not w.fields ? name or now <> typed)
    ) d on f.id is not null and $5 ? w.id::text
    left join lateral (
      select d.disputed || coalesce(jsonb_object_agg(name, case when name like '%%.%%' then app.json_part(f.now, app.json_path(name)) else f.now -> name end) filter (where w.fields ? name), '{}') as disputed
      from jsonb_array_elements($6) own cross join jsonb_array_elements_text(own) name
      where exists (select from jsonb_array_elements_text(own) other where d.disputed ? other)
    ) t on d.disputed is not null
  $q$, v_columns, v_table, p_list.scope)
  using v_changed, v_removed, v_ids, p_scope, coalesce(p_change -> 'before', '{}'), coalesce(p_change -> 'together', '[]');
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Figures stay as they are. Where a sum was corrected by hand, its entries stand as they were told, and the sum is what was entered.
create temp table logged as
  select a.id, a.investor_id, a.workspace_id, a.type, (a.details ->> 'amount')::numeric as amount,
    row_number() over newest as place, row_number() over (partition by a.workspace_id, a.investor_id, a.type order by a.date, a.created_at, a.id desc) as age,
    case when jsonb_typeof(a.details -> 'formerAmount') = 'number' then (a.details ->> 'formerAmount')::numeric end as former
  from public.capitra_activities a
  where a.type in ('commitment', 'wire_received') and jsonb_typeof(a.details -> 'amount') = 'number' and (a.details ->> 'amount')::numeric >= 0
  window newest as (partition by a.workspace_id, a.investor_id, a.type order by a.date desc, a.created_at desc, a.id);
create temp table counted as
  select i.id, i.workspace_id, 'commitment' as type, (select former from logged l where l.investor_id = i.id and l.workspace_id = i.workspace_id and l.type = 'commitment' and l.age = 1) as entered
  from public.capitra_investors i join logged l on l.investor_id = i.id and l.workspace_id = i.workspace_id and l.type = 'commitment' and l.place = 1
  where l.amount = i.committed_amount
  union all
  select i.id, i.workspace_id, 'wire_received', nullif(i.wired_amount - sum(l.amount), 0)
  from public.capitra_investors i join logged l on l.investor_id = i.id and l.workspace_id = i.workspace_id and l.type = 'wire_received'
  group by i.id having i.wired_amount >= sum(l.amount);
update public.capitra_activities a set amount = l.amount, details = a.details - 'amount' - 'formerAmount'
from logged l join counted c on c.id = l.investor_id and c.workspace_id = l.workspace_id and c.type = l.type where a.id = l.id;
update public.capitra_investors i set committed_amount = c.entered from counted c where c.id = i.id and c.type = 'commitment';
update public.capitra_investors i set wired_amount = c.entered from counted c where c.id = i.id and c.type = 'wire_received';

create trigger count_money before insert or update of committed_amount, wired_amount, committed_total, wired_total on public.capitra_investors
  for each row execute function app.capitra_count_money();
update public.capitra_investors i set committed_total = null
where committed_amount is not null or wired_amount is not null or exists (select from counted c where c.id = i.id);
drop table logged, counted;
create trigger note_money after insert or delete or update of type, date, investor_id, amount on public.capitra_activities
  for each row execute function app.capitra_note_money();
create trigger tell_of_change after update of stage, warmth, committed_amount, wired_amount, committed_total, wired_total, passed_on, deleted_at
  on public.capitra_investors for each row execute function app.capitra_tell_of_change();

alter table public.rules disable trigger user;
update public.rules set filter = replace(filter::text, '"committed_amount"', '"committed_total"')::jsonb,
  steps = replace(steps::text, '"committed_amount"', '"committed_total"')::jsonb
where app in ('capitra', 'capitra/sequences') and (filter::text || steps::text) like '%"committed_amount"%';
alter table public.rules enable trigger user;
