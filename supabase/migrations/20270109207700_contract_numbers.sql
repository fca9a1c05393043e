-- Its 2.3 was left out, and the numbers went on with 2.4.
update public.patternly_templates set body_tiptap = replace(body_tiptap::text, '"2.4 The Company reimburses', '"2.3 The Company reimburses')::jsonb
where is_standard and title = 'Employment Contract';
