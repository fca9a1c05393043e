-- Who reviews a template before others rely on it. How people are asked and decide stands in core/approvals.sql.

create or replace function app.patternly_approval_facts(p_template_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('revision', revision, 'writers', to_jsonb(writers), 'people', jsonb_strip_nulls(jsonb_build_array(created_by)))
  from public.patternly_templates where id = p_template_id
$$;

create or replace function app.patternly_follow_approval(p_template_id uuid, p_state text) returns void language sql security definer set search_path = '' as $$
  update public.patternly_templates set is_approved = p_state = 'approved',
    approved_by = case p_state when 'approved' then auth.uid() end, approved_at = case p_state when 'approved' then now() end
  where id = p_template_id and (is_approved or p_state = 'approved')
$$;

-- Asks colleagues about the text as it stands. It is kept as a version first, unless the latest one says the same. One of them is enough.
create or replace function public.ask_patternly_review(p_template_id uuid, p_reviewer_ids uuid[], p_note text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_version int;
begin
  select * into v from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces('editor')) for no key update;
  if v.id is null then raise exception 'You can''t change this template, or it no longer exists.' using errcode = '42501'; end if;
  select version into v_version from public.patternly_template_versions where template_id = v.id and version = v.version and revision = v.revision;
  v_version := coalesce(v_version, (app.patternly_keep_version(v.id, 'For review')).version);
  perform app.ask_approval('patternly_template_approvals', v.id,
    jsonb_build_array(jsonb_build_object('approval_type', 'any', 'approver_ids', to_jsonb(p_reviewer_ids))), false,
    jsonb_build_object('template_version', v_version, 'request_note', nullif(trim(p_note), '')));
  return v_version;
end $$;
select app.offer('public.ask_patternly_review(uuid,uuid[],text)', 'authenticated');
