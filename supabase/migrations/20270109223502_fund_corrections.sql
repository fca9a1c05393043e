-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.purselo_follow_outcome() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then
    -- What is corrected in the deal afterwards is so in its holding, too, unless somebody has entered something else there.
    update public.purselo_holdings h set
      invested_amount = case when invested_amount = old.check_size then new.check_size else invested_amount end,
      round_type = case when round_type = old.round_type then new.round_type else round_type end,
      sector = case when sector = old.sector then new.sector else sector end,
      company_id = case when company_id is not distinct from old.company_id then new.company_id else company_id end,
      company_name = case when company_name = app.purselo_name_of(old)
        then app.purselo_name_of(new) else company_name end
    where h.workspace_id = new.workspace_id and h.deal_id = new.id
      and (new.check_size, new.round_type, new.sector, new.company_id, new.company_name, new.title)
        is distinct from (old.check_size, old.round_type, old.sector, old.company_id, old.company_name, old.title);
  end if;
  if new.outcome = 'invested' and (tg_op = 'INSERT' or old.outcome <> 'invested') then
    insert into public.purselo_holdings (workspace_id, deal_id, company_id, company_name, sector, round_type, invested_amount, invested_at)
    values (new.workspace_id, new.id, new.company_id, app.purselo_name_of(new), new.sector, new.round_type,
      new.check_size, (new.closed_at at time zone app.workspace_zone(new.workspace_id))::date)
    on conflict (workspace_id, deal_id) do nothing;
  elsif tg_op = 'UPDATE' and old.outcome = 'invested' and new.outcome <> 'invested' then
    delete from public.purselo_holdings h
    where h.workspace_id = new.workspace_id and h.deal_id = new.id and h.written_at is null and not exists (
      select from public.purselo_entries e
      where e.workspace_id = h.workspace_id and e.kind = 'report' and e.data ->> 'portfolio_id' = h.id::text);
  end if;
  return null;
end $$;

create or replace function app.purselo_note_writing() returns trigger language plpgsql set search_path = '' as $$
begin
  -- A company's new name arrives here by itself, and so does a new investment. One that was deleted and is back had its words.
  new.written_at := case when pg_trigger_depth() = 1 then now() else old.written_at end;
  return new;
end $$;

create or replace function public.purselo_stage_times(p_workspace_id uuid) returns table (stage_id text, moves bigint, days numeric)
language sql stable set search_path = '' as $$
  select move ->> 'from', count(*), round(avg((move ->> 'days')::numeric), 1)
  from (
    select details as move, lead(details) over (partition by deal_id order by scheduled_at, created_at) as next
    from public.purselo_activities where workspace_id = p_workspace_id and type = 'stage_change' and details ? 'from'
      and deal_id in (select id from public.purselo_deals where workspace_id = p_workspace_id and deleted_at is null)
  ) moved
  where (move ->> 'days') ~ '^[1-9]\d{0,5}$' and (next ->> 'days' = '0' and next ->> 'to' = move ->> 'from') is not true
  group by 1
$$;

select app.offer('public.purselo_stage_times(uuid)', 'authenticated');

create or replace function public.purselo_morning(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
begin
  perform app.notify(array_agg(a order by a.follow_up_at), 'follow_up_due', array[app.first_here(p_workspace_id, a.created_by)], jsonb_build_object(
    'notice', 'A follow-up is due', 'notices', '%s follow-ups are due', 'place', 'activities'))
  from public.purselo_activities a
  where a.workspace_id = p_workspace_id and a.completed_at is null
    and a.follow_up_at >= (v_today - 7)::timestamp at time zone v_zone and a.follow_up_at < (v_today + 1)::timestamp at time zone v_zone
    and not exists (
      select from public.notices n
      where n.workspace_id = p_workspace_id and n.event = 'follow_up_due' and a.id = any (n.record_ids)
        and n.user_id = app.first_here(p_workspace_id, a.created_by)
        and n.created_at >= (a.follow_up_at at time zone v_zone)::date::timestamp at time zone v_zone)
    and (a.deal_id is null or exists (
      select from public.purselo_deals d where d.workspace_id = a.workspace_id and d.id = a.deal_id and d.deleted_at is null))
  group by a.created_by;
  -- A meeting that was planned has taken place by now.
  update public.purselo_people p set last_contacted = met.at
  from (
    select a.person_id, max(a.scheduled_at) as at from public.purselo_activities a
    where a.workspace_id = p_workspace_id and a.scheduled_at > now() - interval '30 days' and app.purselo_is_contact(a)
    group by a.person_id) met
  where p.workspace_id = p_workspace_id and p.id = met.person_id and (p.last_contacted is null or p.last_contacted < met.at);
  -- What a company reported goes with its holding, which can come back for a while.
  delete from public.purselo_entries e
  where e.workspace_id = p_workspace_id and e.kind = 'report' and e.updated_at < now() - interval '30 days'
    and not exists (select from public.purselo_holdings h where h.workspace_id = e.workspace_id and h.id = app.as_id(e.data ->> 'portfolio_id'))
    and not exists (
      select from app.former_ids f
      where f.records = 'public.purselo_holdings'::regclass and f.key = app.as_id(e.data ->> 'portfolio_id') and f.noted_at > now() - interval '30 days');
  delete from public.purselo_deals where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_people where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_companies where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
end $$;

select app.offer('public.purselo_morning(uuid)', 'service_role');

create or replace function public.versalo_open_file(p_file_id uuid, p_count int, p_languages text[] default null, p_former_id uuid default null)
returns int language plpgsql security definer set search_path = '' as $$
declare
  v constant public.versalo_files := app.versalo_coming_file(p_file_id);
  v_ids constant uuid[] := array(
    select id from public.versalo_translations where file_id = v.id and not is_open and (p_languages is null or language = any (p_languages)));
  v_count int;
begin
  select count(*) into v_count from public.versalo_segments where translation_id = any (v_ids);
  if v_count < greatest(p_count, 1) then raise exception 'Some of the texts didn’t arrive. Add the file again.' using errcode = 'PT409'; end if;
  if p_former_id is not null then
    -- What colleagues wrote there meanwhile comes along, for changed words as a proposal.
    update public.versalo_segments n set target_text = o.target_text, notes = o.notes,
      status = case when n.source_text = o.source_text then o.status else 'draft' end,
      match_percent = case when n.source_text = o.source_text then o.match_percent else n.match_percent end
    from public.versalo_segments o join public.versalo_translations t on t.id = o.translation_id
    where t.file_id = p_former_id and n.former_id = o.id and n.translation_id = any (v_ids) and o.updated_at > n.created_at and n.status <> 'locked'
      and case when n.source_text = o.source_text then (n.target_text, n.status) <> (o.target_text, o.status) else o.target_text not in ('', n.target_text) end;
    update public.versalo_files set status = 'removed' where id = p_former_id and project_id = v.project_id and status = 'ready';
    if not found then
      raise exception 'A colleague replaced or deleted the former version a moment ago. Add the file again.' using errcode = 'PT409';
    end if;
    update public.versalo_translations set is_open = false where file_id = p_former_id;
    perform public.schedule_work('versalo-clear');
  end if;
  perform app.versalo_count(v_ids);
  update public.versalo_translations set is_open = true where id = any (v_ids);
  update public.versalo_files set status = 'ready', segment_count = v.segment_count + v_count where id = v.id;
  update public.versalo_projects set status = 'in_progress' where id = v.project_id and status = 'draft';
  perform app.happened(p, case when p_former_id is not null then 'file_replaced' when v.status = 'ready' then 'language_added' else 'file_added' end,
    p_details => jsonb_build_object('message', v.original_name)) from public.versalo_projects p where id = v.project_id;
  return v_count;
end $$;

select app.offer('public.versalo_open_file(uuid,integer,text[],uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create or replace trigger note_writing before insert or update on public.purselo_holdings
  for each row execute function app.purselo_note_writing();
