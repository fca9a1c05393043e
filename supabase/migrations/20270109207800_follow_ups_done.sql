-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.capitra_note_contact() returns trigger language plpgsql set search_path = '' as $$
declare v_investor public.capitra_investors;
begin
  if tg_op <> 'INSERT' and app.capitra_is_contact(old) then
    update public.capitra_investors i set
      -- Another contact since has done it as well.
      next_follow_up_date = coalesce(next_follow_up_date, case when not exists (
        select from public.capitra_activities a
        where a.investor_id = i.id and a.workspace_id = i.workspace_id and a.id <> old.id and a.date >= old.ended_follow_up
          and app.capitra_is_contact(a)) then old.ended_follow_up end),
      last_contact_date = case when last_contact_date = old.date then greatest(old.former_contact, (
        select max(a.date) from public.capitra_activities a
        where a.investor_id = i.id and a.workspace_id = i.workspace_id and a.id <> old.id and app.capitra_is_contact(a)))
        else last_contact_date end
    where id = old.investor_id and workspace_id = old.workspace_id;
  end if;
  if tg_op = 'DELETE' then return old; end if;
  new.former_contact := null;
  new.ended_follow_up := null;
  if app.capitra_is_contact(new) then
    select * into v_investor from public.capitra_investors where id = new.investor_id and workspace_id = new.workspace_id for update;
    if v_investor.last_contact_date < new.date then new.former_contact := v_investor.last_contact_date; end if;
    if v_investor.next_follow_up_date <= new.date then new.ended_follow_up := v_investor.next_follow_up_date; end if;
    update public.capitra_investors set
      last_contact_date = greatest(last_contact_date, new.date),
      next_follow_up_date = case when next_follow_up_date > new.date then next_follow_up_date end
    where id = v_investor.id
      and (last_contact_date is null or last_contact_date < new.date or next_follow_up_date <= new.date);
  end if;
  return new;
end $$;

create or replace function public.purselo_morning(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
begin
  perform app.notify(array_agg(a order by a.follow_up_at), 'follow_up_due', array[app.first_here(p_workspace_id, a.created_by)], jsonb_build_object(
    'notice', 'A follow-up is due today', 'notices', '%s follow-ups are due today', 'place', 'activities'))
  from public.purselo_activities a
  where a.workspace_id = p_workspace_id and a.completed_at is null and a.created_by is not null
    and a.follow_up_at >= v_today::timestamp at time zone v_zone and a.follow_up_at < (v_today + 1)::timestamp at time zone v_zone
    and not exists (select from public.purselo_deals d where d.id = a.deal_id and d.deleted_at is not null)
  group by a.created_by;
  -- What a company reported goes with its holding, which can come back for a while.
  delete from public.purselo_entries e
  where e.workspace_id = p_workspace_id and e.kind = 'report' and e.updated_at < now() - interval '30 days'
    and not exists (select from public.purselo_holdings h where h.workspace_id = e.workspace_id and h.id = app.as_id(e.data ->> 'portfolio_id'));
  delete from public.purselo_deals where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_people where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  delete from public.purselo_companies where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
end $$;

select app.offer('public.purselo_morning(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
