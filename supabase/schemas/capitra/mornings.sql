-- Each morning: rules that wait for a day, letters about what is due, and an end for what was deleted long ago.

create or replace function app.capitra_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_due constant timestamptz := (v_today + 1 + time '06:00') at time zone app.workspace_zone(p_workspace_id);
begin
  perform public.schedule_work('capitra-morning', jsonb_build_object('workspace_id', id, 'since', v_today), v_due,
    id || ' ' || extract(epoch from v_due)::bigint)
  from public.workspaces where id = p_workspace_id;
end $$;

create or replace function app.capitra_begin_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.capitra_plan_day(new.workspace_id);
  return null;
end $$;

-- Answers with who gets a letter this morning, and what stands in it: what is due, and what happened since the last one.
create or replace function public.capitra_morning(p_workspace_id uuid, p_since date) returns table (user_id uuid, digest jsonb)
language plpgsql set search_path = '' as $$
declare v_today constant date := app.workspace_day(p_workspace_id);
begin
  delete from public.capitra_activities a using public.capitra_investors i
  where i.workspace_id = p_workspace_id and i.deleted_at < now() - interval '30 days' and a.investor_id = i.id;
  delete from public.capitra_investors i where workspace_id = p_workspace_id and (deleted_at < now() - interval '30 days'
    or exists (select from public.capitra_rounds r where r.id = i.round_id and r.deleted_at < now() - interval '30 days'));
  delete from public.capitra_rounds where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  perform app.start_day_rules('capitra', p_workspace_id, 'days_since_contact', 'last_contact_date', p_since, v_today);
  return query
    select m.user_id, app.capitra_digest(p_workspace_id, m.user_id, v_today, p.digest)
    from public.workspace_members m
    left join public.capitra_preferences p on p.workspace_id = m.workspace_id and p.user_id = m.user_id
    where m.workspace_id = p_workspace_id and app.role_rank(m.role) >= app.role_rank('editor')
      and (coalesce(p.digest, 'daily') = 'daily' or p.digest = 'weekly' and extract(isodow from v_today) = 1);
end $$;
select app.offer('public.capitra_morning(uuid,date)', 'service_role');

-- As the reader may see it: nothing for whom a company holds back.
create or replace function app.capitra_digest(p_workspace_id uuid, p_user_id uuid, p_today date, p_kind text) returns jsonb
language plpgsql set search_path = '' as $$
declare v jsonb;
begin
  perform app.act_as(p_user_id);
  select jsonb_build_object(
    'due', (
      select coalesce(jsonb_agg(jsonb_build_object('name', name, 'firm', firm, 'day', next_follow_up_date) order by next_follow_up_date, name), '[]')
      from (select i.name, i.firm, i.next_follow_up_date from public.capitra_investors i join public.capitra_rounds r on r.id = i.round_id
        where i.workspace_id = p_workspace_id and r.status = 'active' and r.deleted_at is null and i.deleted_at is null and i.passed_on is null
          and i.next_follow_up_date <= p_today and coalesce(i.owner_id, p_user_id) = p_user_id
        order by i.next_follow_up_date, i.name limit 20) d),
    'meetings', (
      select coalesce(jsonb_agg(jsonb_build_object('title', a.title, 'time', a.details ->> 'time') order by a.details ->> 'time', a.title), '[]')
      from public.capitra_activities a where a.workspace_id = p_workspace_id and a.status = 'scheduled' and a.date = p_today),
    'news', (
      select coalesce(jsonb_agg(n.title order by n.created_at), '[]')
      from (select n.title, n.created_at from public.notices n
        where n.user_id = p_user_id and n.workspace_id = p_workspace_id and n.app = 'capitra' and not n.is_read
          and n.created_at > now() - case p_kind when 'weekly' then interval '7 days' else interval '1 day' end
          and app.capitra_mails(p_workspace_id, p_user_id, n.event)
        order by n.created_at desc limit 20) n)) into v;
  perform app.act_as(null);
  return v;
end $$;

-- Whether somebody wants mail about what happened. Everybody does until they say otherwise.
create or replace function app.capitra_mails(p_workspace_id uuid, p_user_id uuid, p_event text) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce((select (events -> p_event ->> 'email')::boolean from public.capitra_preferences
    where workspace_id = p_workspace_id and user_id = p_user_id), true)
$$;

-- Whoever wants to hear of it at once gets a letter for each notice that they haven't read within some minutes.
create or replace function app.capitra_mail_notice() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.capitra_preferences where workspace_id = new.workspace_id and user_id = new.user_id and digest = 'realtime')
    and app.capitra_mails(new.workspace_id, new.user_id, new.event)
  then
    perform public.schedule_work('capitra-notice', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  end if;
  return null;
end $$;
