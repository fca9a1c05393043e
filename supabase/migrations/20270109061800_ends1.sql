-- Whoever left while their address was still theirs keeps their papers. Who came after the last day may have it from them.
update public.crewden_employees e set account_id = known.user_id
from (
  select distinct on (p.workspace_id, u.id) p.id, u.id as user_id
  from public.crewden_employees p
  join auth.users u on lower(u.email) = lower(trim(p.email)) and u.email_confirmed_at > u.created_at + interval '1 second'
  join public.workspace_members m on m.workspace_id = p.workspace_id and m.user_id = u.id and m.created_at < p.termination_date + 1
  where p.account_id is null and p.employment_status = any ('{terminated,resigned}')
    and not exists (select from public.crewden_employees o where o.workspace_id = p.workspace_id and o.account_id = u.id)
  order by p.workspace_id, u.id, p.termination_date desc, p.id
) known where e.id = known.id;

delete from public.crewden_roles r using public.workspace_members m
where m.workspace_id = r.workspace_id and m.user_id = r.user_id and m.role = 'guest';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_start_rules(p_ticket public.assistra_tickets, p_event text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_automation_rules;
  v_holds boolean;
  v_id uuid;
  -- Rules that set each other off come to rest.
  v_round constant int := coalesce(nullif(current_setting('app.round', true), '')::int + 1, 0);
begin
  if v_round > 5 then return; end if;
  for v in
    select * from public.assistra_automation_rules
    where workspace_id = p_ticket.workspace_id and trigger_event = p_event and is_enabled order by position, id
  loop
    begin
      execute format('select exists (select from public.assistra_tickets r where id = $1 and %s)',
        app.filter_sql('public.assistra_tickets', jsonb_build_object('conditions', app.list(v.conditions)))) into v_holds using p_ticket.id;
    exception when others then
      -- A rule's fault must not keep a customer's mail from coming in.
      raise warning 'The conditions of the rule % can''t be asked: %', v.id, sqlerrm;
      v_holds := false;
    end;
    continue when not v_holds or not app.knows_conditions(v.conditions);
    insert into public.assistra_runs (workspace_id, ticket_id, rule_id, name, actions, round)
    values (p_ticket.workspace_id, p_ticket.id, v.id, v.name, app.list(v.actions), v_round) returning id into v_id;
    perform public.schedule_work('assistra-run', jsonb_build_object('run_id', v_id, 'lane', p_ticket.id));
  end loop;
end $$;

create or replace function app.knows_conditions(p_conditions jsonb) returns boolean language sql immutable set search_path = '' as $$
  select coalesce(bool_and(coalesce(c ->> 'operator' = any (
    '{equals,not_equals,contains,not_contains,starts_with,ends_with,greater_than,less_than,between,is_set,is_not_set,in_last_days,not_in_last_days,before,after}'), false)), true)
  from jsonb_array_elements(app.list(p_conditions)) c
$$;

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

create or replace function app.account_of(p_employee_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(e.account_id, (
    select u.id from auth.users u join public.workspace_members m on m.user_id = u.id and m.workspace_id = e.workspace_id
    where lower(u.email) = lower(trim(e.email)) and u.email_confirmed_at > u.created_at + interval '1 second'
      and e.employment_status <> all ('{terminated,resigned}')))
  from public.crewden_employees e where e.id = p_employee_id
$$;

create or replace function app.tie_leaver() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_account constant uuid := app.account_of(old.id);
begin
  if not exists (select from public.crewden_employees where workspace_id = new.workspace_id and account_id = v_account) then
    new.account_id := v_account;
  end if;
  return new;
end $$;

create or replace function app.end_hr_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.crewden_roles where workspace_id = new.workspace_id and user_id = new.user_id;
  return null;
end $$;

create or replace function app.my_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from (
    select id from public.crewden_employees where account_id = auth.uid() and workspace_id = any ((select app.my_workplaces())::uuid[])
    union all
    select id from public.crewden_employees
    where lower(trim(email)) = (select app.my_email()) and account_id is null and employment_status <> all ('{terminated,resigned}')
      and workspace_id = any ((select app.my_workspaces())::uuid[]) and (select app.has_proven_address())
  ) mine
$$;

create or replace function public.dealwright_settle_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.dealwright_runs;
  v_deal public.dealwright_deals;
  v_value constant text := p_act ->> 'value';
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
begin
  select * into v_run from public.dealwright_runs
  where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_deal from public.dealwright_deals where id = v_run.deal_id for update;
  if v_deal.deleted_at is not null then
    update public.dealwright_runs set status = 'ended' where id = p_run_id;
    return;
  end if;
  perform set_config('app.round', v_run.round::text, true);
  begin
    case p_act ->> 'type'
      when 'change_label' then
        update public.dealwright_deals set labels = array_remove(labels, v_value) || v_value where id = v_deal.id and v_value <> '';
      when 'change_priority' then
        update public.dealwright_deals set priority = v_value where id = v_deal.id;
      when 'move_to_stage' then
        update public.dealwright_deals set stage_id = v_value::uuid where id = v_deal.id and stage_id <> v_value::uuid;
      when 'log_activity' then
        insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, created_by)
        values (v_deal.workspace_id, v_deal.id, 'note', v_value, now(), null);
      when 'send_notification' then
        perform app.dealwright_notify(app.first_here(v_deal.workspace_id, v_deal.owner_id, v_run.author_id), v_deal.workspace_id, 'rule', v_value, v_deal.title, v_deal.id);
      when 'send_email' then
        perform app.dealwright_write_mail(v_deal, v_run.author_id, v_deal.contact_email, p_act -> 'mail', v_run.name);
      else null;
    end case;
  exception
    when sqlstate 'PT429' then
      -- Too many letters for now: this step is done later.
      p_move := jsonb_build_object('next', coalesce(p_act ->> 'step', v_run.step), 'state', 'paused');
      v_due := now() + interval '1 hour';
    when others then
      v_error := sqlerrm;
  end;
  perform set_config('app.round', '', true);

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    -- Its author may have left, or never been known.
    perform app.dealwright_notify(app.first_here(v_deal.workspace_id, v_run.author_id, v_deal.owner_id), v_deal.workspace_id, 'failed',
      format('“%s” stopped', v_run.name), v_error, v_deal.id);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger tie_leaver before update of employment_status on public.crewden_employees for each row
  when (new.account_id is null and new.employment_status = any ('{terminated,resigned}') and old.employment_status <> all ('{terminated,resigned}'))
  execute function app.tie_leaver();
create trigger end_hr_role after update of role on public.workspace_members for each row
  when (new.role = 'guest' and old.role <> 'guest') execute function app.end_hr_role();
