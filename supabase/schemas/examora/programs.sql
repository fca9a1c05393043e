-- Addresses of other systems that hear of candidates and results. Admins of the team add them.

create or replace function public.examora_make_webhook(p_workspace_id uuid, p_name text, p_url text, p_events text[]) returns text
language plpgsql security definer set search_path = '' as $$
declare v_secret constant text := 'whsec_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  perform app.require_exam(p_workspace_id, 'admin');
  insert into public.examora_webhooks (workspace_id, created_by, name, url, events, secret)
  values (p_workspace_id, auth.uid(), trim(p_name), trim(p_url), p_events, v_secret);
  return v_secret;
end $$;
select app.offer('public.examora_make_webhook(uuid,text,text,text[])', 'authenticated');

create or replace function public.examora_try_webhook(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_workspace_id constant uuid := (select workspace_id from public.examora_webhooks where id = p_id);
begin
  perform app.require_exam(v_workspace_id, 'admin');
  perform app.queue_delivery('examora', v_workspace_id, p_id, 'test', '{"message": "This is a test."}');
end $$;
select app.offer('public.examora_try_webhook(uuid)', 'authenticated');

create or replace function app.examora_tell(p_event text, i public.examora_invitations) returns void language sql security definer set search_path = '' as $$
  select app.tell_webhooks('examora', i.workspace_id, p_event, jsonb_build_object('result', jsonb_build_object(
    'invitation_id', i.id, 'candidate_id', i.candidate_id, 'assessment_id', i.assessment_id, 'percentage', i.score, 'passed', i.passed)))
$$;
