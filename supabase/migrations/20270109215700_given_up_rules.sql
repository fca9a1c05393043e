-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.fail_rule_run(p_run_id uuid, p_reason text) returns void language plpgsql security definer set search_path = '' as $$
declare v_rule_id uuid;
begin
  update public.rule_runs set status = 'failed', error = p_reason where id = p_run_id and status = 'active' returning rule_id into v_rule_id;
  if v_rule_id is null then return; end if;
  update public.rules set problem = p_reason where id = v_rule_id;
  perform app.tell_of_rule(v_rule_id);
end $$;

create or replace function app.dealwright_fail_run(p_run_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  select public.dealwright_settle_run(id, coalesce(step, ''), '{}', jsonb_build_object('state', 'failed', 'error', p_reason)) from public.dealwright_runs where id = p_run_id
$$;

create or replace function app.workstep_fail_rule(p_run_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  select public.workstep_settle_rule(id, coalesce(step, ''), false, jsonb_build_object('state', 'failed', 'error', p_reason))
  from public.workstep_automation_logs where id = p_run_id
$$;
set check_function_bodies = on;
-- End of the functions.

select app.when_given_up('rule', 'app.fail_rule_run', 'run_id'), app.when_given_up('dealwright-run', 'app.dealwright_fail_run', 'run_id'),
  app.when_given_up('workstep-rule', 'app.workstep_fail_rule', 'run_id');
