-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.purselo_log(purselo_deals,text,jsonb,text);

create or replace function app.purselo_tell_of_deal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_name constant text := coalesce(nullif(new.company_name, ''), new.title);
  v_stages constant jsonb := (select jsonb_object_agg(key, name) from public.purselo_stages where workspace_id = new.workspace_id);
begin
  if new.stage_id <> old.stage_id then
    perform app.purselo_log(new, format('%s → %s', coalesce(v_stages ->> old.stage_id, old.stage_id), v_stages ->> new.stage_id),
      jsonb_build_object('from', old.stage_id, 'to', new.stage_id, 'days', app.workspace_day(new.workspace_id) - old.stage_since));
  end if;
  if new.outcome <> old.outcome then
    perform app.purselo_log(new, case new.outcome when 'invested' then 'Invested' when 'passed' then 'Passed' else 'Taken up again' end,
      jsonb_build_object('outcome', new.outcome), new.outcome_reason);
    perform app.happened(new, new.outcome, app.workspace_team(new.workspace_id), jsonb_build_object(
      'notice', case new.outcome when 'invested' then 'Invested in ' when 'passed' then 'Passed on ' else 'Taken up again: ' end || v_name,
      'message', coalesce(new.outcome_reason, '')));
  end if;
  if new.ic_status <> old.ic_status then
    perform app.purselo_log(new, 'Committee: ' || new.ic_status, jsonb_build_object('committee', new.ic_status), p_type => 'ic_presentation');
    perform app.happened(new, 'committee', app.workspace_team(new.workspace_id), jsonb_build_object(
      'from', old.ic_status, 'to', new.ic_status, 'notice', format('The committee on %s: %s', v_name, new.ic_status)));
  end if;
  return null;
end $$;

create or replace function app.purselo_log(
  p_deal public.purselo_deals, p_title text, p_details jsonb, p_description text default null, p_type text default 'stage_change'
) returns void
language sql set search_path = '' as $$
  insert into public.purselo_activities (workspace_id, deal_id, company_id, type, title, description, scheduled_at, completed_at, details, created_by)
  values (p_deal.workspace_id, p_deal.id, p_deal.company_id, p_type, left(p_title, 1000), coalesce(p_description, ''), now(), now(), p_details, auth.uid())
$$;
set check_function_bodies = on;
-- End of the functions.
