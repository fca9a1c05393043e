-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.capitra_reader(p_link public.capitra_room_links) returns public.capitra_investors
language sql stable security definer set search_path = '' as $$
  select i from public.capitra_investors i join public.capitra_rounds r on r.id = p_link.round_id and r.workspace_id = i.workspace_id
  where i.id = p_link.investor_id and i.workspace_id = p_link.workspace_id and i.deleted_at is null and r.deleted_at is null
$$;

create or replace function app.capitra_room_documents(p_link public.capitra_room_links) returns setof public.capitra_documents
language sql stable security definer set search_path = '' as $$
  select d.* from public.capitra_documents d
  where d.round_id = p_link.round_id and d.workspace_id = p_link.workspace_id
    and (d.access_level = 'all' or p_link.investor_id = any (d.allowed_investor_ids))
    and (app.capitra_reader(p_link)).id is not null
$$;

create or replace function public.capitra_open_room(p_link_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_room_links;
  v_round public.capitra_rounds;
  v_reader public.capitra_investors;
begin
  select * into strict v from public.capitra_room_links where id = p_link_id;
  v_reader := app.capitra_reader(v);
  if v_reader.id is null then raise exception 'This data room is closed.' using errcode = 'PT410'; end if;
  select * into strict v_round from public.capitra_rounds where id = v.round_id;
  update public.capitra_room_links set opened_at = coalesce(opened_at, now()) where id = v.id;
  return jsonb_build_object(
    'company', coalesce(nullif(v_round.details ->> 'company', ''), (select name from public.workspaces where id = v.workspace_id)),
    'round', v_round.name,
    'reader', v_reader.name,
    'documents', (
      select coalesce(jsonb_agg(jsonb_build_object('id', d.id, 'name', d.name, 'category', d.category, 'size', d.file_size,
        'updated', d.updated_at, 'access', d.access, 'is_open', app.capitra_may_open(v, d),
        'is_asked', exists (select from public.capitra_room_requests where document_id = d.id and investor_id = v.investor_id and status = 'pending'))
        order by d.category, d.name, d.id), '[]')
      from app.capitra_room_documents(v) d));
end $$;

select app.offer('public.capitra_open_room(uuid)', 'service_role');

create or replace function app.capitra_sign_answer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.decided_by := auth.uid();
  new.decided_at := now();
  return new;
end $$;

create or replace function app.capitra_end_runs(p_investor_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.due_work set status = 'done'
  where kind = 'capitra-letter' and status = 'waiting' and payload ->> 'investor_id' = p_investor_id::text;
  update public.rule_runs r set status = 'ended'
  where record_id = p_investor_id and status = 'active'
    and exists (select from public.rules where id = r.rule_id and app in ('capitra', 'capitra/sequences'))
$$;

create or replace function app.capitra_keep_letter() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user in ('anon', 'authenticated') and (tg_op = 'DELETE'
    or (new.investor_id, new.type, new.title, new.summary, new.date, new.status, new.details -> 'letter')
      is distinct from (old.investor_id, old.type, old.title, old.summary, old.date, old.status, old.details -> 'letter'))
  then
    raise exception 'Letters stay as they were sent.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.capitra_tell_of_activity() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_activities;
  v_investor public.capitra_investors;
begin
  -- Where nobody reads the mailbox, people write down who answered.
  perform app.capitra_end_runs(i.id) from public.capitra_investors i
  where (i.id, i.workspace_id) in (select investor_id, workspace_id from added where type = 'email_received' and not details ? 'letter');
  if (select count(*) from added) > 1 then return null; end if;
  select * into v from added;
  -- Amounts tell of themselves, letters of what becomes of them.
  if v.id is null or v.type in ('commitment', 'wire_received') or v.details ? 'letter' then return null; end if;
  select * into v_investor from public.capitra_investors where id = v.investor_id and workspace_id = v.workspace_id;
  if v_investor.id is null then return null; end if;
  if v.status = 'scheduled' then
    perform app.happened(v_investor, 'meeting_scheduled', app.workspace_team(v.workspace_id),
      jsonb_build_object('notice', 'A meeting is planned', 'message', v.title));
  else
    perform app.notify(v_investor, 'activity_logged', app.workspace_team(v.workspace_id),
      jsonb_build_object('notice', v.title, 'message', coalesce(v_investor.firm, v_investor.name)));
  end if;
  return null;
end $$;

create or replace function app.purselo_follow_outcome() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.outcome = 'invested' and (tg_op = 'INSERT' or old.outcome <> 'invested') then
    insert into public.purselo_holdings (workspace_id, deal_id, company_id, company_name, sector, round_type, invested_amount, invested_at)
    values (new.workspace_id, new.id, new.company_id, coalesce(nullif(new.company_name, ''), new.title), new.sector, new.round_type,
      new.check_size, app.workspace_day(new.workspace_id))
    on conflict (workspace_id, deal_id) do nothing;
  elsif new.outcome = 'invested' then
    -- What is corrected in the deal afterwards is so in its holding, too, unless somebody has entered something else there.
    update public.purselo_holdings h set
      invested_amount = case when invested_amount = old.check_size then new.check_size else invested_amount end,
      round_type = case when round_type = old.round_type then new.round_type else round_type end,
      sector = case when sector = old.sector then new.sector else sector end,
      company_id = case when company_id is not distinct from old.company_id then new.company_id else company_id end,
      company_name = case when company_name = coalesce(nullif(old.company_name, ''), old.title)
        then coalesce(nullif(new.company_name, ''), new.title) else company_name end
    where h.workspace_id = new.workspace_id and h.deal_id = new.id
      and (new.check_size, new.round_type, new.sector, new.company_id, new.company_name, new.title)
        is distinct from (old.check_size, old.round_type, old.sector, old.company_id, old.company_name, old.title);
  elsif tg_op = 'UPDATE' and old.outcome = 'invested' then
    delete from public.purselo_holdings h
    where h.workspace_id = new.workspace_id and h.deal_id = new.id and h.written_at is null and not exists (
      select from public.purselo_entries e
      where e.workspace_id = h.workspace_id and e.kind = 'report' and e.data ->> 'portfolio_id' = h.id::text);
  end if;
  return null;
end $$;

create or replace function app.purselo_keep_log() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user in ('anon', 'authenticated') then
    raise exception 'What happened to a deal stays as it was noted.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger keep_letter before update or delete on public.capitra_activities for each row
  when (old.details ? 'letter') execute function app.capitra_keep_letter();
create trigger sign_answer before update of status on public.capitra_room_requests for each row
  when (new.status <> old.status) execute function app.capitra_sign_answer();

-- What automations and sequences say to investors is as closed to those whom a company holds back as the round itself.
create policy capitra_not_held_back on public.rules as restrictive to authenticated
  using (app not in ('capitra', 'capitra/sequences') or workspace_id <> all ((select app.my_reduced_workspaces())::uuid[]));

create trigger keep_log before update or delete on public.purselo_activities for each row
  when (old.details ?| '{to,outcome,committee}') execute function app.purselo_keep_log();
drop trigger follow_outcome on public.purselo_deals;
create trigger follow_outcome after insert or update of outcome, check_size, round_type, sector, company_id, company_name, title
  on public.purselo_deals for each row execute function app.purselo_follow_outcome();
