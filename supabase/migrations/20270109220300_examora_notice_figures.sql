-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_benchmarks(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with scored as materialized (
    select assessment_id, score, date_trunc('month', completed_at at time zone app.workspace_zone(p_workspace_id))::date as month
    from public.examora_invitations where workspace_id = p_workspace_id and status = 'completed' and score is not null)
  select jsonb_build_object(
    'marks', (select coalesce(jsonb_object_agg(assessment_id, marks), '{}') from (
      select assessment_id, percentile_cont('{0.25,0.5,0.75,0.9}'::float8[]) within group (order by score) as marks from scored group by 1) m),
    'months', (select coalesce(jsonb_agg(jsonb_build_object('month', month, 'average', average, 'p25', marks[1], 'p75', marks[2], 'people', people) order by month), '[]') from (
      select month, round(avg(score), 1) as average, percentile_cont('{0.25,0.75}'::float8[]) within group (order by score) as marks, count(*) as people
      from scored group by 1 order by 1 desc limit 6) t))
$$;

select app.offer('public.examora_benchmarks(uuid)', 'authenticated');

create or replace function public.examora_notice_figures(p_workspace_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id);
  return jsonb_build_object(
    'letters', (select coalesce(jsonb_object_agg(kind, jsonb_build_object('sent', sent, 'failed', failed)), '{}') from (
      select kind, count(*) filter (where status = 'sent') as sent, count(*) filter (where status in ('failed', 'bounced')) as failed
      from public.examora_messages where workspace_id = p_workspace_id group by 1) l),
    'notices', (select count(*) from public.notices where workspace_id = p_workspace_id and app = 'examora'),
    'webhooks', (select jsonb_build_object('sent', count(*) filter (where status = 'delivered'), 'failed', count(*) filter (where status = 'failed'))
      from public.webhook_deliveries where workspace_id = p_workspace_id and app = 'examora'));
end $$;

select app.offer('public.examora_notice_figures(uuid)', 'authenticated');

create or replace function public.examora_try_letter(p_workspace_id uuid, p_subject text, p_body text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_email constant text := app.my_email();
begin
  perform app.require_exam(p_workspace_id);
  if trim(coalesce(p_subject, '')) = '' or trim(coalesce(p_body, '')) = '' then raise exception 'A letter needs a subject and a text.' using errcode = 'PT422'; end if;
  if length(p_subject) > 500 or length(p_body) > 20000 then raise exception 'This letter is too long.' using errcode = 'PT422'; end if;
  perform public.count_letter(v_email, auth.uid(), p_workspace_id, 'trial letter', null);
  perform public.schedule_work('examora-try-letter', (select jsonb_build_object('workspace_id', w.id, 'candidate_email', v_email, 'reply_to', v_email,
    'subject', p_subject, 'body', p_body, 'color', app.examora_setting(w.id, 'accentColor'), 'zone', app.workspace_zone(w.id),
    'company_name', coalesce(nullif(app.examora_setting(w.id, 'companyName'), ''), w.name), 'sender', coalesce(nullif(app.examora_setting(w.id, 'senderName'), ''), w.name))
    from public.workspaces w where w.id = p_workspace_id));
end $$;

select app.offer('public.examora_try_letter(uuid,text,text)', 'authenticated');

create or replace function public.examora_hand_over_trial(p_workspace_id uuid, p_email text, p_mail jsonb) returns void
language sql security definer set search_path = '' as $$
  select app.send_letter('examora', p_workspace_id, p_email, p_mail)
$$;

select app.offer('public.examora_hand_over_trial(uuid,text,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
